/**
 * The state of everything that `OverlayHost` draws above the screens: dialogs, waiting overlays, keypads and toasts.
 * While another screen covers a screen, the overlays and toasts of the covered one are hidden. A toast is still shown
 * after its screen has closed.
 */
import { observable, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import { runAfter, runWhenVisible } from '../../platform/timers';

/**
 * The layers of overlays, from the lowest to the highest. A `waiting` overlay only blocks the screen while the user
 * waits.
 */
export const layers = ['waiting', 'dialog', 'alert', 'keypad'] as const;
export type Layer = (typeof layers)[number];

export interface OverlayEntry {
  element: ReactNode;
  layer: Layer;
  screenKey?: string;
  /** Runs for the back key. Without it, the back key does nothing while this is the topmost overlay. */
  onBackKey?: () => void;
}

/** All open overlays, by the id of the `Overlay` component that has opened them. */
export const openOverlays = observable.map<string, OverlayEntry>([], { deep: false });

/** The navigation keys of the screen in front and of all open screens. `Navigation` updates them. */
export const openScreens = observable<{ front: string | undefined; open: ReadonlySet<string> }>(
  { front: undefined, open: new Set() },
  undefined,
  { deep: false },
);

/** Whether the screen is open, but another one is in front of it. */
export const isScreenCovered = (screenKey: string | undefined): boolean =>
  screenKey !== undefined && screenKey !== openScreens.front && openScreens.open.has(screenKey);

export type ToastPosition = 'middle' | 'top';
export interface Toast {
  /** Stays the same when `isFadingOut` changes. */
  id: number;
  text: string;
  screenKey?: string;
  isFadingOut: boolean;
}

export const toasts = observable<Record<ToastPosition, Toast | undefined>>(
  { middle: undefined, top: undefined },
  undefined,
  { deep: false },
);
let lastToastId = 0;
/** For each position: stops the timer that will fade out the current toast. */
const cancelFadeOut: Partial<Record<ToastPosition, () => void>> = {};
/** The time that a toast takes to fade in or out, in ms. */
export const fadeTime = 300;

function fadeOutToast(position: ToastPosition): void {
  const current = toasts[position];
  if (!current || current.isFadingOut) return;
  const fadingToast = { ...current, isFadingOut: true };
  runInAction(() => (toasts[position] = fadingToast));
  const removeToast = () => {
    // A new toast may have replaced this one.
    if (toasts[position] === fadingToast) toasts[position] = undefined;
  };
  runAfter(fadeTime, () => runInAction(removeToast));
}

/** The longest result of `getReadingTime`, in ms. An error message of the back end can fill the screen. */
const maxReadingTime = 15_000;

/** The time that users need to read a text, in ms. A Chinese character takes as long as three Latin letters. */
function getReadingTime(text: string): number {
  const chineseCount = Array.from(text).filter(character => /[\u3400-\u9fff]/.test(character)).length;
  return Math.min(40 * (text.length + 2 * chineseCount), maxReadingTime);
}

/**
 * Shows a short message that disappears after `ms`, or later if reading it takes longer. The message replaces the
 * current toast at the same position. If the app is in the background, the time starts when the user returns to the
 * app.
 */
export function toast(
  text: string | undefined | null,
  ms = 1000,
  position: ToastPosition = 'middle',
  screenKey?: string,
): void {
  const current = toasts[position];
  if (!text) return;
  // A toast of a covered screen must not replace one of the screen in front.
  const isCurrentMoreImportant = current && isScreenCovered(screenKey) && !isScreenCovered(current.screenKey);
  if (isCurrentMoreImportant) return;
  cancelFadeOut[position]?.();
  lastToastId++;
  const newToast = { id: lastToastId, text, screenKey, isFadingOut: false };
  runInAction(() => (toasts[position] = newToast));
  let stopTimer: (() => void) | undefined;
  const stopWaiting = runWhenVisible(() => {
    stopTimer = runAfter(Math.max(ms, getReadingTime(text)), () => fadeOutToast(position));
  });
  cancelFadeOut[position] = () => {
    stopWaiting();
    stopTimer?.();
  };
}
