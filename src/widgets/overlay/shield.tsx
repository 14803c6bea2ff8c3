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

import { userInput } from '../../platform/input/userInput';
import { suppressNextClick, blockTouchProps } from '../../platform/input/blockTouch';
import { runAfter } from '../../platform/timers';
import { usePageSize } from '../usePageSize';
import type { OverlayEntry } from './overlays';

/** As long as the two taps of a quick double tap may lie apart. */
export const doubleTapTime = 300;
/** The same of a slow one: nobody aims so soon at a "yes" again, or at the spot where it has just been. */
export const slowDoubleTapTime = 600;
/** In ms: before that nobody has seen a change that they did not make, and acted on it. */
export const reactionTime = 400;
/** In points: the two taps lie no further apart. */
const doubleTapRadius = 30;

interface Position {
  x: number;
  y: number;
}
interface TouchStart extends Position {
  receivedAt: number;
  /** The touch's own time: a busy phone hands it over much later. */
  timestamp: number;
}
/** Where and when a finger came down last. */
let lastTouch: TouchStart | undefined;

type ShieldReason = 'change' | 'slide';
interface ActiveShield {
  until: number;
  stopTimer: () => void;
  /** Without it everything is shielded. */
  center?: Position;
}
export const activeShields = observable.map<ShieldReason, ActiveShield>([], { deep: false });
/** When each went last, and where it lay. */
const loweredShields = new Map<ShieldReason, { loweredAt: number; center?: Position }>();

/**
 * Goes by itself after `ms`, so that nothing can lock the app. Raised again, it has at least that time again, and what covers
 * everything goes on to do so.
 */
export function raiseShield(reason: ShieldReason, ms: number, center?: Position): void {
  const previous = activeShields.get(reason);
  previous?.stopTimer();
  const now = performance.now();
  const until = Math.max(now + ms, previous?.until ?? 0);
  const stopTimer = runAfter(until - now, () => lowerShield(reason));
  runInAction(() =>
    activeShields.set(reason, { until, stopTimer, center: previous && !previous.center ? undefined : center }),
  );
}

export function lowerShield(reason: ShieldReason): void {
  const shield = activeShields.get(reason);
  if (!shield) return;
  shield.stopTimer();
  loweredShields.set(reason, { loweredAt: Math.min(performance.now(), shield.until), center: shield.center });
  runInAction(() => activeShields.delete(reason));
}

export const swallowSecondTap = (ms = doubleTapTime): void => void (lastTouch && raiseShield('change', ms, lastTouch));
/** The same where nothing else comes to lie below it: only the hand's own time counts, however long the phone is busy. */
export const swallowAccidentalTap = (ms: number): void =>
  void (lastTouch && loweredShields.set('change', { loweredAt: lastTouch.receivedAt + ms, center: lastTouch }));

/** In ms: no phone is so busy that it keeps a touch for longer. */
const maxTouchDelay = 1000;

/**
 * Hears where each finger comes down, and says whether it is the shield's. A slow phone may not have drawn that yet, or tell
 * of the touch only when the shield has gone: then the time counts that lay between this touch and the one before.
 */
export function shieldCapturesTouch({
  nativeEvent: { pageX: x, pageY: y, timestamp },
}: GestureResponderEvent): boolean {
  const coversTouch = ({ center }: { center?: Position }) =>
    !center || Math.hypot(x - center.x, y - center.y) < doubleTapRadius;
  const timeSinceLastTouch = lastTouch ? timestamp - lastTouch.timestamp : Infinity;
  const wasRaisedAtTouch = ({ loweredAt }: { loweredAt: number }) =>
    timeSinceLastTouch < maxTouchDelay && lastTouch!.receivedAt + timeSinceLastTouch < loweredAt;
  if (
    [...activeShields.values()].some(coversTouch) ||
    [...loweredShields.values()].some(one => wasRaisedAtTouch(one) && coversTouch(one))
  ) {
    suppressNextClick();
    return true;
  }
  // The hand has gone on: whoever now taps one spot twice means it.
  lowerShield('change');
  lastTouch = { x, y, timestamp, receivedAt: performance.now() };
  return false;
}

/** Follows what lies above the screens, the topmost last. */
export function useShield(overlays: [string, OverlayEntry][]): void {
  const findKeys = (forCovers: boolean) =>
    overlays.flatMap(([key, { layer }]) => ((layer === 'cover') === forCovers ? key : []));
  const dialogKeys = findKeys(false);
  const coverKeys = findKeys(true).join();
  const lastKeys = useRef({ dialogKeys, coverKeys });
  useLayoutEffect(() => {
    const previous = lastKeys.current;
    const [topDialog] = previous.dialogKeys.slice(-1);
    lastKeys.current = { dialogKeys, coverKeys };
    // What comes and goes below the topmost one meets no tap.
    if (topDialog === dialogKeys.at(-1)) return;
    // Nor has a tap done anything that only met a cover.
    if (!userInput.isBeingHandled || previous.coverKeys) raiseShield('change', reactionTime);
    else swallowSecondTap(!topDialog || dialogKeys.includes(topDialog) ? doubleTapTime : slowDoubleTapTime);
  });
  // A cover comes and goes by itself, and nobody aims at it: the next tap counts unless one has just hit the cover.
  useLayoutEffect(() => {
    if (!coverKeys) return undefined;
    const raisedAt = performance.now();
    return () =>
      void (
        lastTouch &&
        lastTouch.receivedAt > Math.max(raisedAt, performance.now() - doubleTapTime) &&
        swallowSecondTap()
      );
  }, [coverKeys]);
}

/** Lies above everything while it is raised. */
export const Shield = observer(() => {
  const { left } = usePageSize();
  return [...activeShields].map(([reason, { center }]) => (
    <View
      key={reason}
      collapsable={false}
      {...blockTouchProps}
      style={
        center
          ? [styles.doubleTapArea, { left: center.x - left - doubleTapRadius, top: center.y - doubleTapRadius }]
          : StyleSheet.absoluteFill
      }
      testID="shield"
    />
  ));
});

const styles = StyleSheet.create({
  doubleTapArea: {
    position: 'absolute',
    width: 2 * doubleTapRadius,
    height: 2 * doubleTapRadius,
    borderRadius: doubleTapRadius,
  },
});
