/**
 * Switches, whose next tap means the opposite of what they show. So a tap shows at once, and stands against reports that were
 * under way before it. If nothing has confirmed it in time, the last report shows again and the device is asked.
 */
import { compareStructural, runInAction } from 'mobx';

import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { ifLost } from '../../../shell/links/early';
import { swallowSlip } from '../../../widgets/overlay/shield';
import { hand } from '../../../platform/input/hand';
import { stopwatch } from '../../../platform/waiting';
import { isOn } from '../readings/readings';

type Choice = { to: unknown; told: unknown; isQuick: boolean; isLost?: true; stop?: () => void };

/** An answer needs no longer, also on a slow line. What the device refuses, or does later, may not be hidden for long. */
const answerTakes = 3000;
/** In ms: two taps that lie no further apart are one of a clumsy hand. Nobody decides so soon to stop what they have started. */
const slip = 200;
/** In ms: nobody sees so soon that a switch has turned by itself. A finger that comes down then was meant for what it showed. */
const notice = 250;
/** By the watched record that shows it, and by name: how long ago a report has turned it. */
const turnedSince = new WeakMap<object, Record<PropertyKey, (() => number) | undefined>>();
/** By the same: what was tapped. */
const unconfirmed = new WeakMap<object, Record<PropertyKey, Choice | undefined>>();
/** In ms since a tap: what turns soon after it may be its own doing, and surprises nobody. */
let sinceTap = () => Infinity;

/** Shows what was tapped, and gives the command for it. It falls back in any case if the record's reports don't go through `takeIn`. */
export function turn<T extends object, N extends keyof T>(page: Screen, shown: T, name: N, to: T[N], send: () => void) {
  sinceTap = stopwatch();
  const choices = unconfirmed.get(shown) ?? {};
  unconfirmed.set(shown, choices);
  const before = choices[name];
  const choice: Choice = { told: shown[name], ...before, to, isQuick: Boolean(before) };
  const takeBack = (one: Choice) => {
    if (choices[name] !== one) return false;
    choices[name] = undefined;
    shown[name] = one.told as T[N];
    return one.isQuick || one.told !== one.to;
  };
  const stand = (one: Choice) => {
    choices[name] = one;
    shown[name] = one.to as T[N];
    one.stop?.();
    one.stop = page.limit(answerTakes, () => takeBack(one) && emit('unanswered', page.place.key));
  };
  const lost = () => {
    choice.isLost = true;
    if (choices[name] !== choice) return;
    takeBack(choice);
    // The tap before it may have arrived.
    if (before && !before.isLost) stand(Object.assign(before, { told: choice.told }));
  };
  // Nobody can answer what has not left yet.
  const waits = (isWaiting: boolean) => (isWaiting ? choice.stop?.() : choices[name] === choice && stand(choice));
  // The order goes out before the tap is drawn.
  runInAction(() => {
    stand(choice);
    ifLost(lost, send, waits);
  });
  emit('turned', page.place.key);
  swallowSlip(slip);
}

/** Whether a finger that taps for the opposite of what shows comes too early to mean it so. */
export const hasJustTurned = <T extends object>(shown: T, name: keyof T): boolean =>
  hand.isActing && (turnedSince.get(shown)?.[name]?.() ?? notice) < notice;

/** The same for the opposite of what shows. Nothing is the opposite of a state that nobody knows. */
export function flip<T extends object>(page: Screen, shown: T, name: keyof T, send: (to: 0 | 1) => void) {
  const on = isOn(Number(shown[name]));
  if (on === undefined || hasJustTurned(shown, name)) return;
  const to = on ? 0 : 1;
  turn(page, shown, name, (typeof shown[name] === 'boolean' ? !on : to) as T[keyof T], () => send(to));
}

/**
 * A report on the record, or on a part of it; where it `isSure`, it is no older than the last tap. Only what differs is written,
 * and drawn again.
 */
export function takeIn<T extends object>(shown: T, told: Partial<T>, isSure = false) {
  const choices = unconfirmed.get(shown) ?? {};
  for (const name of Object.keys(told) as (keyof T)[]) {
    const choice = choices[name];
    if (choice) choice.told = told[name];
    // What confirms a quick second tap may be older than the first.
    if (choice && !isSure && (choice.isQuick || choice.to !== told[name])) continue;
    choices[name] = undefined;
    if (compareStructural(shown[name], told[name])) continue;
    if (shown[name] !== undefined && sinceTap() > answerTakes)
      turnedSince.set(shown, { ...turnedSince.get(shown), [name]: stopwatch() });
    shown[name] = told[name]!;
  }
}
