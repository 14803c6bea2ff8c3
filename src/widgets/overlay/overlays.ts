/**
 * What lies above the screens: dialogs, covers, keypads and toasts, and whose they are. One host draws them all. What a
 * covered screen shows waits until that screen is in front again; what a closed screen left behind is still shown.
 */
import { observable, runInAction } from 'mobx';
import type { ReactNode } from 'react';
import { later } from '../../platform/waiting';

/** From low to high. */
export const layers = ['cover', 'dialog', 'alert', 'keypad'] as const;
export type Layer = (typeof layers)[number];

export interface Laid {
  element: ReactNode;
  layer: Layer;
  owner?: string;
  /** What the back key does; without it the key does nothing while this is on top. */
  onBack?: () => void;
}

export const laid = observable.map<string, Laid>([], { deep: false });

/** The screens of the navigation tree by their keys, as the tree reports them. */
export const screens = observable<{ front: string | undefined; open: ReadonlySet<string> }>(
  { front: undefined, open: new Set() },
  undefined,
  { deep: false },
);

export const isCovered = (owner: string | undefined): boolean =>
  owner !== undefined && owner !== screens.front && screens.open.has(owner);

export type ToastPlace = 'middle' | 'top';
export interface ToastText {
  text: string;
  owner?: string;
  leaving: boolean;
}

export const toasts = observable<Record<ToastPlace, ToastText | undefined>>(
  { middle: undefined, top: undefined },
  undefined,
  { deep: false },
);
const stopLeaving: Partial<Record<ToastPlace, () => void>> = {};
/** Fading in or out. */
export const fadeTime = 300;

function leave(place: ToastPlace): void {
  const now = toasts[place];
  if (!now || now.leaving) return;
  const leaving = { ...now, leaving: true };
  runInAction(() => (toasts[place] = leaving));
  later(fadeTime, () => runInAction(() => toasts[place] === leaving && (toasts[place] = undefined)));
}

/** A short message that goes by itself. A new one takes the place and the time of the one before. */
export function toast(text: string | undefined | null, ms = 1000, place: ToastPlace = 'middle', owner?: string): void {
  const now = toasts[place];
  // A covered screen does not silence the one in front.
  if (!text || (now && isCovered(owner) && !isCovered(now.owner))) return;
  stopLeaving[place]?.();
  runInAction(() => (toasts[place] = { text, owner, leaving: false }));
  stopLeaving[place] = later(ms, () => leave(place));
}
