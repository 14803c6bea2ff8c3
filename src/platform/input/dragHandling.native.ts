/**
 * Lets a view, such as a slider, follow the finger on a page that scrolls. On Android, the view itself can keep the
 * page from scrolling. On an iPhone, the page would scroll anyway, so `useScrollLock` turns scrolling off during a
 * drag.
 */
import { useSyncExternalStore } from 'react';
import { Platform } from 'react-native';

import type { DragHandling, UseScrollLock } from './dragHandling';

const scrollLockListeners = new Set<() => void>();
let isDragging = false;

export const dragHandling = {
  style: () => undefined,
  props: () => ({}),
  // On phones, a touch that stops a moving page never reaches a view.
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
