/**
 * What a view needs to follow a finger on a page that scrolls. On an Android phone the views settle that between them; an
 * iPhone's page scrolls under a finger whoever has it, and has to be told. A gliding page keeps the finger that stops it.
 */
import { useSyncExternalStore } from 'react';
import { Platform } from 'react-native';

import type { Holding, UseStill } from './holding';

const pages = new Set<() => void>();
let isHeld = false;

export const holding = {
  style: () => undefined,
  props: () => ({}),
  stopsPage: () => false,
  held(now) {
    isHeld = now;
    pages.forEach(tell => tell());
  },
} satisfies Holding;

const listen = (tell: () => void) => {
  pages.add(tell);
  return () => void pages.delete(tell);
};
export const useStill: UseStill = () => useSyncExternalStore(listen, () => isHeld && Platform.OS === 'ios');
