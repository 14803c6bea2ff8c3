/** A timer that calls a function once. It uses the sandbox clock, which tests can move ahead. */
import type { Device } from '../device.mts';

/**
 * Creates a countdown that calls `onEnd` when its time is up. If a running countdown is started again, only the new end
 * time counts.
 */
export function createCountdown({ environment }: Device, onEnd: () => void) {
  let scheduledEnd: { time: number; cancel: () => void } | undefined;
  const stop = () => {
    scheduledEnd?.cancel();
    scheduledEnd = undefined;
  };
  const startUntil = (time: number) => {
    stop();
    const cancel = environment.runAt(time, () => {
      scheduledEnd = undefined;
      onEnd();
    });
    scheduledEnd = { time, cancel };
  };
  return {
    stop,
    startUntil,
    start: (ms: number) => startUntil(environment.now() + ms),
    get isRunning() {
      return scheduledEnd !== undefined;
    },
    /** Rounded up. 0 if the countdown isn't running. */
    get secondsLeft() {
      return scheduledEnd ? Math.max(0, Math.ceil((scheduledEnd.time - environment.now()) / 1000)) : 0;
    },
  };
}
