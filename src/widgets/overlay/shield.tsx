/**
 * Takes the taps that would not meet what they were meant for. The second tap of a double tap comes when a dialog has just
 * closed or opened, and falls on the spot of the first; whoever taps elsewhere has seen what is there now. But nobody has seen
 * yet what opens or closes by itself: there no tap counts for a moment, wherever it falls, and none while one screen slides over
 * another.
 */
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useLayoutEffect, useRef } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';

import { hand } from '../../platform/input/hand';
import { swallowClick, swallowing } from '../../platform/input/swallowing';
import { later } from '../../platform/waiting';
import { useColumn } from '../column';
import type { Laid } from './overlays';

/** As long as the two taps of a quick double tap may lie apart. */
export const doubleTap = 300;
/** The same of a slow one: nobody aims so soon at a "yes" again, or at the spot where it has just been. */
export const slowDoubleTap = 600;
/** In ms: before that nobody has seen a change that they did not make, and acted on it. */
export const unseen = 400;
/** In points: the two taps lie no further apart. */
const near = 30;

interface Spot {
  x: number;
  y: number;
}
interface Down extends Spot {
  at: number;
  /** The touch's own time: a busy phone hands it over much later. */
  timestamp: number;
}
/** Where and when a finger came down last. */
let last: Down | undefined;

type Reason = 'change' | 'slide';
interface Raised {
  until: number;
  stopTimer: () => void;
  /** Without it everything is shielded. */
  around?: Spot;
}
export const raised = observable.map<Reason, Raised>([], { deep: false });
/** When each went last, and where it lay. */
const gone = new Map<Reason, { at: number; around?: Spot }>();

/**
 * Goes by itself after `ms`, so that nothing can lock the app. Raised again, it has at least that time again, and what covers
 * everything goes on to do so.
 */
export function raiseShield(reason: Reason, ms: number, around?: Spot): void {
  const before = raised.get(reason);
  before?.stopTimer();
  const now = performance.now();
  const until = Math.max(now + ms, before?.until ?? 0);
  const stopTimer = later(until - now, () => lowerShield(reason));
  runInAction(() => raised.set(reason, { until, stopTimer, around: before && !before.around ? undefined : around }));
}

export function lowerShield(reason: Reason): void {
  const shield = raised.get(reason);
  if (!shield) return;
  shield.stopTimer();
  gone.set(reason, { at: Math.min(performance.now(), shield.until), around: shield.around });
  runInAction(() => raised.delete(reason));
}

export const swallowSecondTap = (ms = doubleTap): void => void (last && raiseShield('change', ms, last));
/** The same where nothing else comes to lie below it: only the hand's own time counts, however long the phone is busy. */
export const swallowSlip = (ms: number): void => void (last && gone.set('change', { at: last.at + ms, around: last }));

/** In ms: no phone is so busy that it keeps a touch for longer. */
const keptAtMost = 1000;

/**
 * Hears where each finger comes down, and says whether it is the shield's. A slow phone may not have drawn that yet, or tell
 * of the touch only when the shield has gone: then the time counts that lay between this touch and the one before.
 */
export function shieldTakes({ nativeEvent: { pageX: x, pageY: y, timestamp } }: GestureResponderEvent): boolean {
  const covers = ({ around }: { around?: Spot }) => !around || Math.hypot(x - around.x, y - around.y) < near;
  const sinceLast = last ? timestamp - last.timestamp : Infinity;
  const stood = ({ at }: { at: number }) => sinceLast < keptAtMost && last!.at + sinceLast < at;
  if ([...raised.values()].some(covers) || [...gone.values()].some(one => stood(one) && covers(one))) {
    swallowClick();
    return true;
  }
  // The hand has gone on: whoever now taps one spot twice means it.
  lowerShield('change');
  last = { x, y, timestamp, at: performance.now() };
  return false;
}

/** Follows what lies above the screens, the topmost last. */
export function useShield(all: [string, Laid][]): void {
  const keysOf = (isCover: boolean) => all.flatMap(([key, { layer }]) => ((layer === 'cover') === isCover ? key : []));
  const asking = keysOf(false);
  const covers = keysOf(true).join();
  const before = useRef({ asking, covers });
  useLayoutEffect(() => {
    const was = before.current;
    const [top] = was.asking.slice(-1);
    before.current = { asking, covers };
    // What comes and goes below the topmost one meets no tap.
    if (top === asking.at(-1)) return;
    // Nor has a tap done anything that only met a cover.
    if (!hand.isActing || was.covers) raiseShield('change', unseen);
    else swallowSecondTap(!top || asking.includes(top) ? doubleTap : slowDoubleTap);
  });
  // A cover comes and goes by itself, and nobody aims at it: the next tap counts unless one has just hit the cover.
  useLayoutEffect(() => {
    if (!covers) return undefined;
    const rose = performance.now();
    return () => void (last && last.at > Math.max(rose, performance.now() - doubleTap) && swallowSecondTap());
  }, [covers]);
}

/** Lies above everything while it is raised. */
export const Shield = observer(() => {
  const { left } = useColumn();
  return [...raised].map(([reason, { around }]) => (
    <View
      key={reason}
      collapsable={false}
      {...swallowing}
      style={around ? [styles.spot, { left: around.x - left - near, top: around.y - near }] : StyleSheet.absoluteFill}
      testID="shield"
    />
  ));
});

const styles = StyleSheet.create({
  spot: { position: 'absolute', width: 2 * near, height: 2 * near, borderRadius: near },
});
