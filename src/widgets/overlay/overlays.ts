/**
 * What lies above the screens: dialogs, covers, keypads and toasts, and whose they are. One host draws them all. What a
 * covered screen shows waits until that screen is in front again; what a closed screen left behind is still shown.
 */
import { observable, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import { runAfter } from '../../platform/timers';

/** From low to high. */
export const layers = ['cover', 'dialog', 'alert', 'keypad'] as const;
export type Layer = (typeof layers)[number];

export interface OverlayEntry {
  element: ReactNode;
  layer: Layer;
  screenKey?: string;
  /** What the back key does; without it the key does nothing while this is on top. */
  onBack?: () => void;
}

export const openOverlays = observable.map<string, OverlayEntry>([], { deep: false });

/** The screens of the navigation tree by their keys, as the tree reports them. */
export const screens = observable<{ front: string | undefined; open: ReadonlySet<string> }>(
  { front: undefined, open: new Set() },
  undefined,
  { deep: false },
);

export const isScreenCovered = (screenKey: string | undefined): boolean =>
  screenKey !== undefined && screenKey !== screens.front && screens.open.has(screenKey);

export type ToastPosition = 'middle' | 'top';
export interface ToastText {
  text: string;
  screenKey?: string;
  isFadingOut: boolean;
}

export const toasts = observable<Record<ToastPosition, ToastText | undefined>>(
  { middle: undefined, top: undefined },
  undefined,
  { deep: false },
);
const cancelFadeOut: Partial<Record<ToastPosition, () => void>> = {};
/** Fading in or out. */
export const fadeTime = 300;

function fadeOutToast(position: ToastPosition): void {
  const current = toasts[position];
  if (!current || current.isFadingOut) return;
  const isFadingOut = { ...current, isFadingOut: true };
  runInAction(() => (toasts[position] = isFadingOut));
  runAfter(fadeTime, () => runInAction(() => toasts[position] === isFadingOut && (toasts[position] = undefined)));
}

/** A short message that goes by itself. A new one takes the place and the time of the one before. */
export function toast(
  text: string | undefined | null,
  ms = 1000,
  position: ToastPosition = 'middle',
  screenKey?: string,
): void {
  const current = toasts[position];
  // A covered screen does not silence the one in front.
  if (!text || (current && isScreenCovered(screenKey) && !isScreenCovered(current.screenKey))) return;
  cancelFadeOut[position]?.();
  runInAction(() => (toasts[position] = { text, screenKey, isFadingOut: false }));
  cancelFadeOut[position] = runAfter(ms, () => fadeOutToast(position));
}
