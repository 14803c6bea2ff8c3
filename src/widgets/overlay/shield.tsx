/**
 * Ignores taps that would hit something other than what the user has aimed at:
 * - The second tap of a double tap, when the first one opened or closed a dialog. Taps at another place count.
 * - All taps right after a dialog has opened or closed unexpectedly, for example because of a report.
 * - All taps while one screen slides over another.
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

/** The longest time between the two taps of a double tap, in ms. */
export const doubleTapTime = 300;
/**
 * Like `doubleTapTime`, but for taps that confirm or close a dialog, in ms. Users don't repeat these on purpose so
 * soon.
 */
export const slowDoubleTapTime = 600;
/** The shortest time that users need to notice an unexpected change and react to it, in ms. */
export const reactionTime = 400;
/** The longest distance between the two taps of a double tap, in points. */
const doubleTapRadius = 30;

interface Position {
  x: number;
  y: number;
}
interface TouchStart extends Position {
  /** When the app got the event, by `performance.now()`. On a busy phone that is much later than the touch. */
  receivedAt: number;
  /** When the finger touched the screen, by the clock of the event. */
  timestamp: number;
}
/** The last touch that was not ignored. `undefined` until the first touch. */
let lastTouch: TouchStart | undefined;

type ShieldReason = 'change' | 'slide';
/** A period in which taps are ignored. */
interface ActiveShield {
  /** When the shield ends, by `performance.now()`. */
  until: number;
  stopTimer: () => void;
  /** Only taps near this position are ignored. Without it, all taps are. */
  center?: Position;
}
export const activeShields = observable.map<ShieldReason, ActiveShield>([], { deep: false });
/** For each reason: when its last shield has ended, by `performance.now()`, and the `center` of that shield. */
const endedShields = new Map<ShieldReason, { endedAt: number; center?: Position }>();

/**
 * Ignores taps for `ms`, near `center` or everywhere. If taps were already ignored for the same reason, this can only
 * make the time longer and the area larger. The time always ends by itself, so that it can't lock the app.
 */
export function ignoreTaps(reason: ShieldReason, ms: number, center?: Position): void {
  const previous = activeShields.get(reason);
  previous?.stopTimer();
  const now = performance.now();
  const until = Math.max(now + ms, previous?.until ?? 0);
  const stopTimer = runAfter(until - now, () => stopIgnoringTaps(reason));
  const wasEverywhere = previous !== undefined && !previous.center;
  const shield = { until, stopTimer, center: wasEverywhere ? undefined : center };
  runInAction(() => activeShields.set(reason, shield));
}

/** Ends `ignoreTaps` for this reason. Touches that began before are still ignored, even if they arrive later. */
export function stopIgnoringTaps(reason: ShieldReason): void {
  const shield = activeShields.get(reason);
  if (!shield) return;
  shield.stopTimer();
  endedShields.set(reason, { endedAt: Math.min(performance.now(), shield.until), center: shield.center });
  runInAction(() => activeShields.delete(reason));
}

/** Ignores taps near the last tap, for `ms` from now. */
export function ignoreSecondTap(ms = doubleTapTime): void {
  if (lastTouch) ignoreTaps('change', ms, lastTouch);
}

/**
 * Ignores the next tap if it is near the last one and less than `ms` after it. Use this instead of `ignoreSecondTap`
 * for taps that open or close nothing: it compares the times of the two touches, so that a busy phone doesn't ignore a
 * deliberate second tap.
 */
export function ignoreQuickSecondTap(ms: number): void {
  // `captureTouchIfShielded` ignores touches that began before `endedAt`, even if no shield was active.
  if (lastTouch) endedShields.set('change', { endedAt: lastTouch.receivedAt + ms, center: lastTouch });
}

/** The longest delay with which a busy phone delivers a touch, in ms. */
const maxTouchDelay = 1000;

/**
 * Runs for every touch. Returns true if the touch must be ignored, and otherwise remembers it as the last one. This is
 * needed in addition to the `Shield` view: a slow phone may not have drawn that view yet, or it may deliver the touch
 * only after the shield has ended. So this also compares the time of the touch with the end of the shield.
 */
export function captureTouchIfShielded({
  nativeEvent: { pageX: x, pageY: y, timestamp },
}: GestureResponderEvent): boolean {
  const coversTouch = ({ center }: { center?: Position }) =>
    !center || Math.hypot(x - center.x, y - center.y) < doubleTapRadius;
  const touchedAt = estimateTouchTime(timestamp);
  const isShieldedNow = [...activeShields.values()].some(coversTouch);
  const wasShielded = [...endedShields.values()].some(shield => touchedAt < shield.endedAt && coversTouch(shield));
  if (isShieldedNow || wasShielded) {
    suppressNextClick();
    return true;
  }
  // The user has now tapped somewhere else, so another tap at the previous position is deliberate.
  stopIgnoringTaps('change');
  lastTouch = { x, y, timestamp, receivedAt: performance.now() };
  return false;
}

/**
 * Returns when a touch began, by `performance.now()`. `timestamp` may have another clock, so this adds the time since
 * the last touch to `receivedAt` of that touch. Returns `Infinity` if the last touch was longer than `maxTouchDelay`
 * ago.
 */
function estimateTouchTime(timestamp: number): number {
  if (!lastTouch) return Infinity;
  const timeSinceLastTouch = timestamp - lastTouch.timestamp;
  return timeSinceLastTouch < maxTouchDelay ? lastTouch.receivedAt + timeSinceLastTouch : Infinity;
}

/** Ignores taps for a moment when the topmost overlay changes. Expects the visible overlays, the topmost last. */
export function useShieldOnOverlayChange(overlays: [string, OverlayEntry][]): void {
  const dialogKeys = overlays.filter(([, { layer }]) => layer !== 'waiting').map(([key]) => key);
  const waitingOverlays = overlays.filter(([, { layer }]) => layer === 'waiting');
  /** The keys of all waiting overlays in one text, which is empty if there are none. */
  const waitingKeys = waitingOverlays.map(([key]) => key).join();
  useShieldOnDialogChange(dialogKeys, waitingKeys);
  useShieldAfterWaitingOverlay(waitingKeys);
}

/** Ignores taps for a moment when another dialog becomes the topmost one, or when the last dialog closes. */
function useShieldOnDialogChange(dialogKeys: string[], waitingKeys: string): void {
  const lastKeys = useRef({ dialogKeys, waitingKeys });
  useLayoutEffect(() => {
    const previous = lastKeys.current;
    lastKeys.current = { dialogKeys, waitingKeys };
    const previousTopDialog = previous.dialogKeys.at(-1);
    // No tap can hit a dialog that opens or closes below the topmost one.
    if (previousTopDialog === dialogKeys.at(-1)) return;
    // After a waiting overlay, a response has opened the dialog, even if the user has just tapped on that overlay.
    const isCausedByUser = userInput.isBeingHandled && !previous.waitingKeys;
    if (!isCausedByUser) {
      ignoreTaps('change', reactionTime);
      return;
    }
    const hasDialogClosed = previousTopDialog !== undefined && !dialogKeys.includes(previousTopDialog);
    ignoreSecondTap(hasDialogClosed ? slowDoubleTapTime : doubleTapTime);
  });
}

/**
 * When a waiting overlay closes, the next tap counts, unless the user has just tapped on the overlay. `waitingKeys`
 * contains the keys of all waiting overlays, and is empty if there are none.
 */
function useShieldAfterWaitingOverlay(waitingKeys: string): void {
  useLayoutEffect(() => {
    if (!waitingKeys) return undefined;
    const shownAt = performance.now();
    const handleClose = () => {
      if (!lastTouch) return;
      const isRecent = lastTouch.receivedAt > performance.now() - doubleTapTime;
      const hasHitOverlay = lastTouch.receivedAt > shownAt;
      if (isRecent && hasHitOverlay) ignoreSecondTap();
    };
    return handleClose;
  }, [waitingKeys]);
}

/** The invisible views above everything else that catch the taps to be ignored. */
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
