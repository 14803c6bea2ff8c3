/**
 * Takes all touches while they would not meet what they were meant for: the second tap of a double tap comes when a
 * dialog has just closed or opened, or while one screen slides over another.
 */
import { observable, runInAction } from 'mobx';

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
