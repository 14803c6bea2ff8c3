/** A supply as a charger: it stops at a full battery, starts at an empty one, and can follow a solar cell. */
import type { Device, Reaction } from '../device.mts';
import { at, isBig, wholeNumbers } from './registers.mts';

const battery = { unwatched: 0, waiting: 1, charging: 2, full: 3 };

export function charging(device: Device, state: number[]) {
  /** The cut-off current and its switch, the threshold voltage and its switch. */
  const bat = [isBig(state) ? 10 : 100, 0, 1100, 0];
  /** The ratio in hundredths, and its switch. */
  const mppt = [80, 0];
  let full = false;

  const record = (method: string, kept: number[]): Record<string, Reaction> => ({
    [`R${method}`]: () => device.answer({ method, param: kept }),
    [`W${method}`]({ param }) {
      if (wholeNumbers(param) && param.length === kept.length) Object.assign(kept, param);
      device.answer({ method, param: kept });
    },
  });

  return {
    hears: { ...record('bat', bat), ...record('mppt', mppt) },
    track: (on: boolean) => void (mppt[1] = Number(on)),
    isTracking: () => mppt[1] === 1,
    /** Switches the output by what was measured last. */
    watch() {
      const [cutOff, stops, threshold, starts] = bat as [number, number, number, number];
      if (state[at.output]) {
        full = stops === 1 && state[at.amperes]! < cutOff;
        if (full) state[at.output] = 0;
      } else if (starts === 1 && state[at.volts]! < threshold && !state[at.PROTECT] && !state[at.standby]) {
        state[at.output] = 1;
      }
      const watched = stops === 1 || starts === 1;
      state[at.battery] = battery[!watched ? 'unwatched' : state[at.output] ? 'charging' : full ? 'full' : 'waiting'];
    },
  };
}
