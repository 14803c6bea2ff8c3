/**
 * Optimistic updates for switches and other settings that the user may change again at once. The screen shows a tapped
 * value immediately, and reports that are older than the tap don't replace it. If no report confirms the value in time,
 * the last reported value returns, and the screen queries the device. If the next report shows that nothing has
 * changed, a toast says so.
 */
import { compareStructural, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { mqttClient } from '../../../shell/links/mqtt';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { ignoreQuickSecondTap } from '../../../widgets/overlay/shield';
import { userInput } from '../../../platform/input/userInput';
import { startStopwatch } from '../../../platform/timers';
import { parseSwitch } from '../readings/readings';

/** A tapped value that no report has confirmed yet. */
interface PendingTap {
  state: Record<PropertyKey, unknown>;
  name: PropertyKey;
  value: unknown;
  /** The last reported value, which returns after a rollback. */
  reported: unknown;
  /** An earlier tap on the same field, if it was not confirmed yet either. */
  previousTap?: PendingTap;
  /** The command was lost. */
  isLost?: true;
  cancelTimeout?: () => void;
}

/**
 * How long the screen shows a tapped value without a confirmation, in ms. Replies arrive sooner, even over a slow
 * connection. With a longer timeout, the screen would show a value for too long that the device hasn't accepted, or
 * only applies later.
 */
const replyTimeout = 3000;
/** How long a second tap is ignored after the first one, in ms. Such a quick tap is an accidental double tap. */
const doubleTapWindow = 200;
/**
 * How long users need at least to notice that a report has changed a switch, in ms. If they tap sooner, they meant the
 * old value.
 */
const minReactionTime = 250;
/** By state object and field: a function that returns the time since a report has changed the value, in ms. */
const timeSinceReportedChange = new WeakMap<object, Record<PropertyKey, (() => number) | undefined>>();
/** By state object and field: the tap that no report has confirmed yet. */
const pendingTaps = new WeakMap<object, Record<PropertyKey, PendingTap | undefined>>();
const setPendingTap = (state: object, name: PropertyKey, tap: PendingTap | undefined) =>
  pendingTaps.set(state, { ...pendingTaps.get(state), [name]: tap });
const isPending = (tap: PendingTap) => pendingTaps.get(tap.state)?.[tap.name] === tap;

/** A tap whose value was rolled back. */
interface UnconfirmedTap {
  value: unknown;
  screen: Screen;
  /** Whether the broker had not acknowledged all messages yet when the tap was rolled back. */
  isConnectionSlow: boolean;
  /** The value in `timeoutCounts` when the tap was rolled back. */
  timeoutCount: number;
}

/** By state object and field: the tap that was rolled back, until the next report. */
const unconfirmedTaps = new WeakMap<object, Record<PropertyKey, UnconfirmedTap | undefined>>();
const setUnconfirmedTap = (state: object, name: PropertyKey, tap: UnconfirmedTap | undefined) =>
  unconfirmedTaps.set(state, { ...unconfirmedTaps.get(state), [name]: tap });
/** How often `showTimeout` was called for a screen. */
const timeoutCounts = new WeakMap<Screen, number>();
const getTimeoutCount = (screen: Screen) => timeoutCounts.get(screen) ?? 0;
/**
 * Returns the time since the user's last tap on any of these settings, in ms. A change that is reported soon afterwards
 * may result from the tap, so it doesn't surprise the user.
 */
let timeSinceTap = () => Infinity;

/**
 * Shows the tapped value, and sends the command. Pass the device's reports to `applyReport`. Otherwise, nothing
 * confirms the value, and the old value always returns.
 */
export function setOptimistically<T extends object, N extends keyof T>(
  screen: Screen,
  state: T,
  name: N,
  value: T[N],
  send: () => void,
) {
  timeSinceTap = startStopwatch();
  const previousTap = pendingTaps.get(state)?.[name];
  const tap: PendingTap = {
    state: state as Record<PropertyKey, unknown>,
    name,
    value,
    reported: previousTap ? previousTap.reported : state[name],
    previousTap,
    // `showTap` cancels the timeout of the previous tap.
    cancelTimeout: previousTap?.cancelTimeout,
  };
  // Runs with `true` when the command starts to wait for the connection, and with `false` when it is sent. There can't
  // be a reply before that, so `showTap` starts the timeout again.
  const onWaiting = (isWaiting: boolean) => {
    if (isWaiting) tap.cancelTimeout?.();
    else if (isPending(tap)) showTap(screen, tap);
  };
  setUnconfirmedTap(state, name, undefined);
  // In one action, so that the command is sent before the views update.
  runInAction(() => {
    showTap(screen, tap);
    rollBackIfLost({ send, onLost: () => rollBackLostTap(screen, tap), onWaiting });
  });
  emit('turned', screen.navigation.key);
  ignoreQuickSecondTap(doubleTapWindow);
}

/** Shows the tapped value until a report confirms it, or until the timeout. */
function showTap(screen: Screen, tap: PendingTap): void {
  setPendingTap(tap.state, tap.name, tap);
  tap.state[tap.name] = tap.value;
  tap.cancelTimeout?.();
  tap.cancelTimeout = screen.startTimeout(replyTimeout, () => rollBackUnconfirmedTap(screen, tap));
}

function rollBack(tap: PendingTap): void {
  setPendingTap(tap.state, tap.name, undefined);
  tap.state[tap.name] = tap.reported;
}

/**
 * Shows the old value again, because no report has confirmed the tapped one. The screen then queries the device, and
 * the next report shows whether the device has applied the tapped value.
 */
function rollBackUnconfirmedTap(screen: Screen, tap: PendingTap): void {
  if (!isPending(tap)) return;
  rollBack(tap);
  // If the device already had the tapped value before the first tap, a lost command makes no difference.
  const mayHaveChanged = tap.previousTap !== undefined || tap.reported !== tap.value;
  if (!mayHaveChanged) return;
  setUnconfirmedTap(tap.state, tap.name, {
    value: tap.value,
    screen,
    // Check the connection before the screen sends its queries, which the broker has to acknowledge too.
    isConnectionSlow: mqttClient.hasUnacknowledgedMessages,
    timeoutCount: getTimeoutCount(screen),
  });
  emit('unanswered', screen.navigation.key);
}

/** Shows the old value again, or the value of the previous tap if no report has confirmed that tap yet. */
function rollBackLostTap(screen: Screen, tap: PendingTap): void {
  tap.isLost = true;
  if (!isPending(tap)) return;
  rollBack(tap);
  const { previousTap } = tap;
  if (!previousTap || previousTap.isLost) return;
  // The command of the previous tap may have arrived, so show its value again.
  previousTap.reported = tap.reported;
  showTap(screen, previousTap);
}

/** Whether the user taps so soon after a reported change that the tap was probably meant for the old value. */
export function isTapForOldValue<T extends object>(state: T, name: keyof T): boolean {
  const timeSinceChange = timeSinceReportedChange.get(state)?.[name];
  return userInput.isBeingHandled && timeSinceChange !== undefined && timeSinceChange() < minReactionTime;
}

/**
 * Like `setOptimistically`, but sets the opposite of the present value. Does nothing if the device hasn't reported the
 * value yet, or has just changed it.
 */
export function toggleOptimistically<T extends object>(
  screen: Screen,
  state: T,
  name: keyof T,
  send: (newValue: 0 | 1) => void,
) {
  const wasOn = parseSwitch(Number(state[name]));
  if (wasOn === undefined || isTapForOldValue(state, name)) return;
  const newValue = wasOn ? 0 : 1;
  const shownValue = typeof state[name] === 'boolean' ? !wasOn : newValue;
  setOptimistically(screen, state, name, shownValue as T[keyof T], () => send(newValue));
}

/**
 * Shows a toast that the device hasn't replied. It also stands for earlier taps, so the next report causes no further
 * toast.
 */
export function showTimeout(screen: Screen): void {
  timeoutCounts.set(screen, getTimeoutCount(screen) + 1);
  screen.toast(t('SC1000168'));
}

/**
 * After a rollback, shows a toast if the next report has another value than the tapped one. The device hasn't applied
 * the tapped value then.
 */
function checkUnconfirmedTap<T extends object>(state: T, name: keyof T, reported: unknown) {
  const taps = unconfirmedTaps.get(state);
  const tap = taps?.[name];
  if (!taps || !tap) return;
  const isConfirmed = compareStructural(tap.value, reported);
  // On a slow connection, the command may still be on its way. The report is then older than the command.
  if (!isConfirmed && tap.isConnectionSlow && mqttClient.hasUnacknowledgedMessages) return;
  taps[name] = undefined;
  const hasShownTimeout = tap.timeoutCount !== getTimeoutCount(tap.screen);
  if (!isConfirmed && !hasShownTimeout) showTimeout(tap.screen);
}

/**
 * Updates the state from a report. After a tap, a field keeps the tapped value until a report confirms it. Pass
 * `replacesTap` if the report is certainly newer than the last tap. Its values then replace tapped values too. Only
 * writes values that differ, so that other views don't update.
 */
export function applyReport<T extends object>(state: T, report: Partial<T>, { replacesTap = false } = {}) {
  for (const name of Object.keys(report) as (keyof T)[]) {
    const reported = report[name];
    const tap = pendingTaps.get(state)?.[name];
    checkUnconfirmedTap(state, name, reported);
    if (tap) {
      tap.reported = reported;
      // After two quick taps, a report with the right value may still be older than the first tap.
      const isConfirmed = !tap.previousTap && tap.value === reported;
      if (!isConfirmed && !replacesTap) continue;
      setPendingTap(state, name, undefined);
    }
    if (compareStructural(state[name], reported)) continue;
    const isUnexpectedChange = state[name] !== undefined && timeSinceTap() > replyTimeout;
    if (isUnexpectedChange)
      timeSinceReportedChange.set(state, { ...timeSinceReportedChange.get(state), [name]: startStopwatch() });
    state[name] = reported!;
  }
}
