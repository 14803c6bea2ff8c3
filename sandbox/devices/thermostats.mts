/** Temperature controllers that report one flat array. */
import type { Device, Family, Reaction } from './device.mts';

/** A table of methods that each write one place of the array. Words for on and off become numbers. */
export function places(state: unknown[], table: Record<string, number>, then: () => void): Record<string, Reaction> {
  const words: Record<string, number> = { open: 1, close: 0 };
  return Object.fromEntries(
    Object.entries(table).map(([method, place]) => [
      method,
      ({ param }) => {
        const text = String(param);
        state[place] = words[text] ?? (text.trim() && !Number.isNaN(Number(text)) ? Number(text) : text);
        then();
      },
    ]),
  );
}

/** Lets a reading move a little towards where it is driven, with one decimal. */
function drift(device: Device, reading: number, target: number) {
  const step = Math.min(Math.abs(target - reading), 0.1 + 0.3 * device.random());
  return Math.round((reading + Math.sign(target - reading) * step) * 10) / 10;
}

/** The base family. `start` fills single places of its array. */
export const thermostat =
  (start: Record<number, unknown> = {}, err = 0): Family =>
  device => {
    // relay, mode, at power-up, reading, unit, direction, set, hysteresis, offset, delay, high alarm and limit,
    // low alarm and limit, buzzer, fault, two unused, stop, delay on, model, firmware, baud rate, bus address
    const defaults = [0, 'A', 2, 21.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 0, 0, 0, 0, 1101, 107, 9600, 1];
    const state: unknown[] = Object.assign(defaults, start);
    const status = () => device.say('PROWT', { param: state, ERR: err });
    const regulate = () => {
      const [reading, set, back] = [Number(state[3]), Number(state[6]), Number(state[7])];
      const heat = state[5] === 'H' ? 1 : -1;
      if (state[18]) state[0] = 0;
      else if (state[1] === 'A' && (set - reading) * heat >= back) state[0] = 1;
      else if (state[1] === 'A' && (set - reading) * heat <= 0) state[0] = 0;
      state[3] = drift(device, reading, state[0] ? reading + 9 * heat : 20);
    };
    device.world.every(4000, () => {
      regulate();
      status();
    });
    return {
      status,
      chip: { numbering: 'older', upgraded: version => (state[21] = version) },
      hears: {
        APPWT: {
          find: status,
          ...places(
            state,
            {
              relay: 0,
              oprate: 1,
              poweron: 2,
              mode: 5,
              stemp: 6,
              btemp: 7,
              fix: 8,
              delay: 9,
              sw_otp: 10,
              otp: 11,
              sw_ltp: 12,
              ltp: 13,
              beep: 14,
              stop: 18,
              sw_dly: 19,
              rate: 22,
              slaveadd: 23,
            },
            status,
          ),
        },
      },
    };
  };
