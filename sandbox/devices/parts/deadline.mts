/** One thing that a device will do later by the desk's clock; setting it anew calls the former off. */
import type { Device } from '../device.mts';

export function deadline({ environment }: Device, onDue: () => void) {
  let pending: { time: number; cancel: () => void } | undefined;
  const clear = () => {
    pending?.cancel();
    pending = undefined;
  };
  const setTime = (time: number) => {
    clear();
    const cancel = environment.runAt(time, () => {
      pending = undefined;
      onDue();
    });
    pending = { time, cancel };
  };
  return {
    clear,
    setTime,
    set: (ms: number) => setTime(environment.now() + ms),
    get isRunning() {
      return pending !== undefined;
    },
    /** Begun seconds count. */
    get secondsLeft() {
      return pending ? Math.max(0, Math.ceil((pending.time - environment.now()) / 1000)) : 0;
    },
  };
}
