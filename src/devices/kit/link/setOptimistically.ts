/**
 * Switches, whose next tap means the opposite of what they show. So a tap shows at once, and stands against reports that were
 * under way before it. If nothing has confirmed it in time, the last report shows again and the device is asked.
 */
import { compareStructural, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import { swallowAccidentalTap } from '../../../widgets/overlay/shield';
import { userInput } from '../../../platform/input/userInput';
import { stopwatch } from '../../../platform/timers';
import { isOn } from '../readings/readings';

type PendingTap = { value: unknown; reported: unknown; isRepeated: boolean; isLost?: true; cancelTimeout?: () => void };

/** An answer needs no longer, also on a slow line. What the device refuses, or does later, may not be hidden for long. */
const answerTimeout = 3000;
/** In ms: two taps that lie no further apart are one of a clumsy hand. Nobody decides so soon to stop what they have started. */
const doubleTapWindow = 200;
/** In ms: nobody sees so soon that a switch has turned by itself. A finger that comes down then was meant for what it showed. */
const minReactionTime = 250;
/** By the watched record that shows it, and by name: how long ago a report has turned it. */
const timeSinceReportedChange = new WeakMap<object, Record<PropertyKey, (() => number) | undefined>>();
/** By the same: what was tapped. */
const pendingTaps = new WeakMap<object, Record<PropertyKey, PendingTap | undefined>>();
/** In ms since a tap: what turns soon after it may be its own doing, and surprises nobody. */
let timeSinceTap = () => Infinity;

/** Shows what was tapped, and gives the command for it. It falls back in any case if the record's reports don't go through `takeIn`. */
export function setOptimistically<T extends object, N extends keyof T>(
  page: Screen,
  state: T,
  name: N,
  value: T[N],
  send: () => void,
) {
  timeSinceTap = stopwatch();
  const taps = pendingTaps.get(state) ?? {};
  pendingTaps.set(state, taps);
  const previousTap = taps[name];
  const tap: PendingTap = { reported: state[name], ...previousTap, value, isRepeated: Boolean(previousTap) };
  const rollBack = (pending: PendingTap) => {
    if (taps[name] !== pending) return false;
    taps[name] = undefined;
    state[name] = pending.reported as T[N];
    return pending.isRepeated || pending.reported !== pending.value;
  };
  const showTap = (pending: PendingTap) => {
    taps[name] = pending;
    state[name] = pending.value as T[N];
    pending.cancelTimeout?.();
    pending.cancelTimeout = page.timeout(
      answerTimeout,
      () => rollBack(pending) && emit('unanswered', page.navigation.key),
    );
  };
  const onLost = () => {
    tap.isLost = true;
    if (taps[name] !== tap) return;
    rollBack(tap);
    // The tap before it may have arrived.
    if (previousTap && !previousTap.isLost) showTap(Object.assign(previousTap, { reported: tap.reported }));
  };
  // Nobody can answer what has not left yet.
  const onWaiting = (isWaiting: boolean) => (isWaiting ? tap.cancelTimeout?.() : taps[name] === tap && showTap(tap));
  // The order goes out before the tap is drawn.
  runInAction(() => {
    showTap(tap);
    rollBackIfLost(onLost, send, onWaiting);
  });
  emit('turned', page.navigation.key);
  swallowAccidentalTap(doubleTapWindow);
}

/** Whether a finger that taps for the opposite of what shows comes too early to mean it so. */
export const hasJustChanged = <T extends object>(state: T, name: keyof T): boolean =>
  userInput.isBeingHandled && (timeSinceReportedChange.get(state)?.[name]?.() ?? minReactionTime) < minReactionTime;

/** The same for the opposite of what shows. Nothing is the opposite of a state that nobody knows. */
export function toggleOptimistically<T extends object>(
  page: Screen,
  state: T,
  name: keyof T,
  send: (newValue: 0 | 1) => void,
) {
  const wasOn = isOn(Number(state[name]));
  if (wasOn === undefined || hasJustChanged(state, name)) return;
  const newValue = wasOn ? 0 : 1;
  setOptimistically(page, state, name, (typeof state[name] === 'boolean' ? !wasOn : newValue) as T[keyof T], () =>
    send(newValue),
  );
}

/**
 * A report on the record, or on a part of it; where it `isSure`, it is no older than the last tap. Only what differs is written,
 * and drawn again.
 */
export function applyReport<T extends object>(state: T, report: Partial<T>, isCurrent = false) {
  const taps = pendingTaps.get(state) ?? {};
  for (const name of Object.keys(report) as (keyof T)[]) {
    const tap = taps[name];
    if (tap) tap.reported = report[name];
    // What confirms a quick second tap may be older than the first.
    if (tap && !isCurrent && (tap.isRepeated || tap.value !== report[name])) continue;
    taps[name] = undefined;
    if (compareStructural(state[name], report[name])) continue;
    if (state[name] !== undefined && timeSinceTap() > answerTimeout)
      timeSinceReportedChange.set(state, { ...timeSinceReportedChange.get(state), [name]: stopwatch() });
    state[name] = report[name]!;
  }
}
