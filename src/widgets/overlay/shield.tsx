/**
 * Takes all touches while they would not meet what they were meant for: the second tap of a double tap comes when a
 * dialog has just closed or opened, or while one screen slides over another.
 */
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';

import { swallowing } from '../../platform/input/swallowing';
import type { Laid } from './overlays';

type Reason = 'change' | 'slide';
const raised = observable.map<Reason, ReturnType<typeof setTimeout>>([], { deep: false });

/** As long as the two taps of a double tap may lie apart. */
export const doubleTap = 300;

export const isShielded = (): boolean => raised.size > 0;

/** Goes by itself after `ms`, so that nothing can lock the app. Raised again, it has all of its time again. */
export function raiseShield(reason: Reason, ms: number): void {
  clearTimeout(raised.get(reason));
  const timer = setTimeout(() => lowerShield(reason), ms);
  runInAction(() => raised.set(reason, timer));
}

export const swallowSecondTap = (): void => raiseShield('change', doubleTap);

export function lowerShield(reason: Reason): void {
  clearTimeout(raised.get(reason));
  runInAction(() => raised.delete(reason));
}

/** Follows what lies above the screens. Gives what a cover calls when it is touched. */
export function useShield(all: [string, Laid][]): () => void {
  const keysOf = (isCover: boolean) =>
    all.flatMap(([key, { layer }]) => ((layer === 'cover') === isCover ? key : [])).join();
  const asking = keysOf(false);
  const covers = keysOf(true);
  useLayoutEffect(() => {
    if (!asking) return undefined;
    swallowSecondTap();
    return swallowSecondTap;
  }, [asking]);
  // A cover comes and goes by itself, and nobody aims at it: the next tap counts unless one has just hit the cover.
  const hit = useRef(0);
  useLayoutEffect(() => {
    if (!covers) return undefined;
    return () => void (Date.now() - hit.current < doubleTap && swallowSecondTap());
  }, [covers]);
  return () => void (hit.current = Date.now());
}

/** Lies above everything while it is raised. */
export const Shield = observer(() =>
  isShielded() ? <View collapsable={false} {...swallowing} style={StyleSheet.absoluteFill} testID="shield" /> : null,
);
