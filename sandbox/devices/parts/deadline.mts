/** One thing that a device will do later by the desk's clock; setting it anew calls the former off. */
import type { Device } from '../device.mts';

export function deadline({ world }: Device, then: () => void) {
  let due: { time: number; callOff: () => void } | undefined;
  const clear = () => {
    due?.callOff();
    due = undefined;
  };
  const at = (time: number) => {
    clear();
    const callOff = world.at(time, () => {
      due = undefined;
      then();
    });
    due = { time, callOff };
  };
  return {
    clear,
    at,
    set: (ms: number) => at(world.now() + ms),
    get runs() {
      return due !== undefined;
    },
    /** Begun seconds count. */
    get seconds() {
      return due ? Math.max(0, Math.ceil((due.time - world.now()) / 1000)) : 0;
    },
  };
}
