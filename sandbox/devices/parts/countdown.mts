/** An action that a device does once, at a later time of the sandbox clock. */
import type { Device } from '../device.mts';

/** Runs `onEnd` when the time is up. Starting the countdown again cancels the previous start. */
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
