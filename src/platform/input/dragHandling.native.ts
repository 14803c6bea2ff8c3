/**
 * What a view needs to follow a finger on a page that scrolls. On an Android phone the views settle that between them; an
 * iPhone's page scrolls under a finger whoever has it, and has to be told. A gliding page keeps the finger that stops it.
 */
import { useSyncExternalStore } from 'react';
import { Platform } from 'react-native';

import type { DragHandling, UseScrollLock } from './dragHandling';

const scrollLockListeners = new Set<() => void>();
let isDragging = false;

export const dragHandling = {
  style: () => undefined,
  props: () => ({}),
  isStoppingScroll: () => false,
  setDragging(isNowDragging) {
    isDragging = isNowDragging;
    scrollLockListeners.forEach(notify => notify());
  },
} satisfies DragHandling;

const subscribe = (listener: () => void) => {
  scrollLockListeners.add(listener);
  return () => void scrollLockListeners.delete(listener);
};
export const useScrollLock: UseScrollLock = () =>
  useSyncExternalStore(subscribe, () => isDragging && Platform.OS === 'ios');
