/** The supply behind a module, whichever generation that is. */
import type { Device, Reaction } from '../device.mts';
import { writes } from '../state.mts';

/** Registers that a command sets. */
const registers = {
  'V-SET': 12,
  'I-SET': 13,
  LOCK: 14,
  PROTECT: 15,
  BUZZER: 18,
  SLEEP: 19,
  'B-LED': 20,
  'EXTRACT-M': 21,
  'S-LVP': 22,
  'S-OVP': 23,
  'S-OCP': 24,
  'S-OPP': 25,
  'S-OHP_H': 26,
  'S-OHP_M': 27,
  'S-OAH': 28,
  'S-OWH': 29,
  'S-OTP': 30,
  'S-INI': 31,
  'S-ETP': 36,
  BaudRate: 38,
  SlaveAdd: 39,
};

/** From this product code on, amperes and watts come in coarser steps. */
const BIG = 24577;

/** The supply behind the module: its registers, and a load of a few ohms that draws what it is given. */
export function supply(device: Device, start: Record<number, number> = {}) {
  const state = Array.from({ length: 41 }, () => 0);
  // Fed with 24 V, no probe, set to 12 V and 2 A, output and buzzer on.
  Object.assign(state, { 3: 2400, 10: 8888, 12: 1200, 13: 2000, 16: 1, 18: 1, 19: 3, 20: 4 });
  Object.assign(state, { 22: 900, 23: 3200, 24: 5200, 25: 1600, 30: 80, 32: 12010, 33: 109, 36: 80, 38: 9600, 39: 1 });
  Object.assign(state, start);
  const big = state[32]! >= BIG;
  let [seconds, ampereHours, wattHours, inside] = [0, 0, 0, 31];
  let measured = Date.now();

  const measure = () => {
    const past = (Date.now() - measured) / 1000;
    measured += past * 1000;
    const on = state[16] && !state[34];
    const ohms = 8 + device.random() / 20;
    const limit = (state[13]! / (big ? 100 : 1000)) * ohms;
    const volts = on ? Math.min(state[12]! / 100 + (device.random() - 0.5) / 25, limit) : 0;
    const amperes = volts / ohms;
    if (on) seconds += past;
    ampereHours += (amperes * past) / 3600;
    wattHours += (volts * amperes * past) / 3600;
    inside += ((on ? 30 + volts * amperes : 24) - inside) / 20;
    state[0] = Math.round(volts * 100);
    state[1] = Math.round(amperes * (big ? 100 : 1000));
    state[2] = Math.round(volts * amperes * (big ? 10 : 100));
    state[3] = on ? 2400 - Math.round(device.random() * 6) : 2400;
    state[4] = Math.round(ampereHours * 1000);
    state[5] = Math.round(wattHours * 1000);
    state.splice(6, 3, Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, Math.floor(seconds) % 60);
    state[9] = Math.round((state[17] ? inside * 1.8 + 32 : inside) * 10);
    state[11] = on && volts === limit ? 1 : 0;
  };
  measure();
  device.live(state, measure);

  const commands = (then: () => void): Record<string, Reaction> => {
    const act =
      (what: (value: number) => void): Reaction =>
      ({ param }) => {
        what(Number(param));
        measure();
        then();
      };
    return {
      ...writes(state, registers, () => {
        measure();
        then();
      }),
      // Switching the output on also ends an alarm.
      ONOFF: act(value => {
        state[16] = value;
        if (value) state[15] = 0;
      }),
      DEVICE: act(value => {
        state[34] = value ? 0 : 1;
        state[16] = value && state[31]!;
      }),
      clearTime: act(() => (seconds = 0)),
      clearAh: act(() => (ampereHours = 0)),
      clearWh: act(() => (wattHours = 0)),
      'F-C': act(value => {
        if (value !== state[17])
          for (const place of [30, 36])
            state[place] = Math.round(value ? state[place]! * 1.8 + 32 : (state[place]! - 32) / 1.8);
        state[17] = value;
      }),
    };
  };
  return { state, commands };
}

export interface Start {
  state?: Record<number, number>;
}
