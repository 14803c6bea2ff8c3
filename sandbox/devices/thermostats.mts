/** Temperature controllers that report one flat array, with letters for their mode. */
import type { Family } from './device.mts';
import { drift, writes } from './state.mts';

/** What can be set, and its place in the array. */
const places = {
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
};

/** Relay, mode, relay at power-up, reading, unit, direction, set value, hysteresis, then as `places` says; 15: fault. */
const plainState = [0, 'A', 2, 21.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 0, 0, 0, 0];

interface Start {
  /** Places of the array that begin with another value. */
  state?: Record<number, unknown>;
}

/**
 * One relay that heats or cools. `bus`: it shows its place on the Modbus, and its model before that. `err` not 0: the
 * module cannot read the controller.
 */
export const thermostat =
  ({ state: start, err = 0, bus = false }: Start & { err?: number; bus?: boolean } = {}): Family =>
  device => {
    const state: unknown[] = [...plainState, ...(bus ? [1101, 107, 9600, 1] : [0, 0, 9600, 1, 1102, 107])];
    Object.assign(state, start);
    const status = () => {
      regulate();
      device.say('PROWT', { param: state, ERR: err });
    };
    const regulate = () => {
      const [reading, set] = [Number(state[3]), Number(state[6])];
      const way = state[5] === 'H' ? 1 : -1;
      const missing = (set - reading) * way;
      if (state[18] || (state[1] === 'A' && missing <= 0)) state[0] = 0;
      else if (state[1] === 'A' && missing >= Number(state[7])) state[0] = 1;
      // The bus family and level controllers only know a broken sensor here.
      if (!bus && state[4] !== '%') {
        const low = state[12] && reading <= Number(state[13]);
        state[15] = state[10] && reading >= Number(state[11]) ? 2 : low ? 3 : 0;
      }
      return set + way * (state[0] ? 12 : -6);
    };
    device.live(state, () => {
      state[3] = drift(device, Number(state[3]), regulate());
    });
    const table = { ...places, relay: 0, ...(bus ? { rate: 22, slaveadd: 23 } : { wechat: 20, led: 21 }) };
    return {
      status,
      chip: { state, model: bus ? 20 : 24, numbering: 'older' },
      hears: { APPWT: { find: status, ...writes(state, table, status) } },
    };
  };

/** A relay for heating and one for cooling; place 0 tells which works (1 or 2). */
export const heatCoolThermostat =
  ({ state: start }: Start = {}): Family =>
  device => {
    const state: unknown[] = [...plainState, 0, 0, 9600, 1, 1103, 107, 0, 0, 0, 0, 0];
    Object.assign(state, start);
    const status = () => {
      regulate();
      device.say('PROWT', { param: state, ERR: 0 });
    };
    const regulate = () => {
      const off = Number(state[3]) - Number(state[6]);
      const reached = state[29] ? off >= 0 : off <= 0;
      if (state[18] || (state[1] === 'A' && reached)) [state[29], state[30]] = [0, 0];
      if (!state[18] && state[1] === 'A' && Math.abs(off) >= Number(state[7]))
        [state[29], state[30]] = off < 0 ? [1, 0] : [0, 1];
      state[0] = state[29] ? 1 : state[30] ? 2 : 0;
      state[26] = state[0] ? 1450 : 3;
      return Number(state[6]) + [4, 12, -12][Number(state[0])]!;
    };
    device.live(state, () => {
      state[3] = drift(device, Number(state[3]), regulate());
    });
    return {
      status,
      chip: { state, model: 24, numbering: 'older' },
      hears: {
        APPWT: {
          find: status,
          ...writes(state, { ...places, led: 21, hot_relay: 29, cold_relay: 30 }, status),
        },
      },
    };
  };
