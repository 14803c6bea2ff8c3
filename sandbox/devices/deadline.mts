/** One thing that a device will do later by the desk's clock; setting it anew calls the former off. */
import type { Device } from './device.mts';

export function deadline({ world }: Device, then: () => void) {
  let due: { time: number; callOff: () => void } | undefined;
  const clear = () => {
    due?.callOff();
    due = undefined;
  };
  return {
    clear,
    set(ms: number) {
      clear();
      const time = world.now() + ms;
      const callOff = world.at(time, () => {
        due = undefined;
        then();
      });
      due = { time, callOff };
    },
    get runs() {
      return due !== undefined;
    },
    /** Begun seconds count. */
    get seconds() {
      return due ? Math.max(0, Math.ceil((due.time - world.now()) / 1000)) : 0;
    },
  };
}
