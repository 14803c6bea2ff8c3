/** The supply behind a module of either generation: its registers, and a load that draws what it is given. */
import type { Device, Reaction } from '../device.mts';
import { actions } from '../parts/switchLog.mts';
import { charging } from './charging.mts';
import { dataGroups } from './dataGroups.mts';
import { at, isBig, isWhole, NO_PROBE, passedLimit, settable, type Register } from './registers.mts';

export interface Start {
  /** Registers by their place, where they are not the usual ones. */
  state?: Record<number, number>;
}

type Values = Partial<Record<Register, number>>;

const small: Values = {
  input: 3600,
  'V-SET': 1200,
  'I-SET': 2000,
  output: 1,
  probe: NO_PROBE,
  BUZZER: 1,
  SLEEP: 3,
  'B-LED': 4,
  'S-LVP': 900,
  'S-OVP': 3200,
  'S-OCP': 5200,
  'S-OPP': 1600,
  'S-OTP': 80,
  'S-ETP': 80,
  model: 12010,
  firmware: 109,
  BaudRate: 9600,
  SlaveAdd: 1,
};
const big: Values = { ...small, input: 7200, 'I-SET': 800, 'S-OVP': 6200, 'S-OCP': 2100, 'S-OPP': 1250 };

/** The log's number for each protection's alarm code. */
const loggedAlarms: Record<number, number> = {
  1: 11,
  2: 12,
  3: 13,
  4: 14,
  5: 15,
  6: 16,
  7: 17,
  8: 18,
  9: 19,
  12: 20,
  13: 21,
  14: 22,
};

const modes = { voltage: 0, current: 1, mppt: 3 };

export type Supply = ReturnType<typeof supply>;

/** It has no timer of its own: whoever holds it calls `live`. */
export function supply(device: Device, start: Record<number, number> = {}) {
  const state = Array.from({ length: 41 }, () => 0);
  const set = (values: Values) => {
    for (const [name, value] of Object.entries(values)) state[at[name as Register]] = Math.round(value);
  };
  set(isBig(start) ? big : small);
  if (start[at.fahrenheit]) set({ 'S-OTP': 176, 'S-ETP': 176 });
  Object.assign(state, start);

  const groups = dataGroups(state);
  const charger = charging(device, state);
  const fed = state[at.input]!;
  /** Readings that a control holds, whatever is measured. */
  const held: Record<string, unknown> = {};
  let [load, seconds, ampereHours, wattHours, inside] = [8, 0, 0, 0, 31];
  let [volts, amperes, on] = [0, 0, false];
  let measured = device.world.now();

  /** Books the time since the last measurement, at what flowed then. */
  function count() {
    const past = Math.max(device.world.now() - measured, 0) / 1000;
    measured += past * 1000;
    if (on) seconds += past;
    ampereHours += (amperes * past) / 3600;
    wattHours += (volts * amperes * past) / 3600;
    const warm = on ? 30 + (volts * amperes) / (isBig(state) ? 20 : 4) : 24;
    inside += (warm - inside) * Math.min(past / 80, 1);
  }

  function measure() {
    count();
    const steps = isBig(state) ? 100 : 1000;
    const ohms = load * (1 + device.random() / 160);
    const most = (state[at['I-SET']]! / steps) * ohms;
    const wanted = state[at['V-SET']]! / 100 - device.random() / 40;
    on = !!state[at.output] && !state[at.standby];
    volts = on ? Math.max(Math.min(wanted, most), 0) || 0 : 0;
    amperes = volts / ohms;
    set({
      volts: volts * 100,
      amperes: amperes * steps,
      watts: (volts * amperes * steps) / 10,
      input: fed - (on ? device.random() * 6 : 0),
      ampereHours: ampereHours * 1000,
      wattHours: wattHours * 1000,
      hours: Math.floor(seconds / 3600),
      minutes: Math.floor(seconds / 60) % 60,
      seconds: Math.floor(seconds) % 60,
      inside: (state[at.fahrenheit] ? inside * 1.8 + 32 : inside) * 10,
      mode: modes[charger.isTracking() ? 'mppt' : on && most < wanted ? 'current' : 'voltage'],
    });
    Object.assign(state, held);

    const alarm = on && passedLimit(state);
    if (!alarm) return;
    set({ output: 0, PROTECT: alarm });
    measure();
  }
  measure();
  device.switching.watch({
    isOn: () => state[at.output],
    logs: actions.output,
    why: () => loggedAlarms[state[at.PROTECT]!],
    place: () => ({ add: state[at.SlaveAdd] }),
  });

  const orders: Record<string, (value: number) => void> = {
    ...Object.fromEntries(Object.keys(settable).map(name => [name, (value: number) => set({ [name]: value })])),
    BUZZER: value => state[at.BUZZER]! <= 1 && set({ BUZZER: value ? 1 : 0 }),
    // Switching the output on also ends an alarm.
    ONOFF: value => state[at.standby] || set(value ? { output: 1, PROTECT: 0 } : { output: 0 }),
    DEVICE: value => set({ standby: value ? 0 : 1, output: value && state[at['S-INI']]! }),
    'EXTRACT-M': groups.recall,
    clearTime: () => (seconds = 0),
    clearAh: () => (ampereHours = 0),
    clearWh: () => (wattHours = 0),
    'F-C'(value) {
      if (!value === !state[at.fahrenheit]) return;
      const turn = (degrees: number) => (value ? degrees * 1.8 + 32 : (degrees - 32) / 1.8);
      const limit = (degrees: number) => degrees && Math.round(turn(degrees));
      for (const place of [at['S-OTP'], at['S-ETP']]) {
        state[place] = limit(state[place]!);
        groups.convert(place, limit);
      }
      if (state[at.probe] !== NO_PROBE) set({ probe: turn(state[at.probe]! / 10) * 10 });
      set({ fahrenheit: value ? 1 : 0 });
    },
  };

  function obey(method: string, value: number) {
    count();
    orders[method]!(value);
    measure();
  }

  return {
    state,
    groups,
    /** The reactions to the questions and orders about battery and solar cell. */
    charging: charger.hears,
    /** Carries out one command, as if it had been heard. */
    obey,
    /** A step of a program. Unlike a person, it does not switch on against an alarm. */
    drive(output: boolean, [voltage = state[at['V-SET']], current = state[at['I-SET']]]: number[] = []) {
      count();
      set({ 'V-SET': voltage, 'I-SET': current, output: Number(output && !state[at.PROTECT] && !state[at.standby]) });
      measure();
    },
    track(follows: boolean) {
      charger.track(follows);
      measure();
    },
    /** The reactions to all commands that carry one number. */
    commands: (then: () => void): Record<string, Reaction> =>
      Object.fromEntries(
        Object.keys(orders).map((method): [string, Reaction] => [
          method,
          ({ param }) => {
            if (!isWhole(param)) return;
            obey(method, param);
            then();
          },
        ]),
      ),
    /** Brings the readings up to now. */
    live() {
      charger.watch();
      measure();
    },
    controls: (then: () => void) => ({
      /** Any value into any place. A reading stays so until it is given null. */
      registers(values: Record<string, unknown>) {
        for (const [place, value] of Object.entries(values)) {
          if (value === null) delete held[place];
          else
            Object.assign(Number(place) <= at.mode || Number(place) === at.battery ? held : state, { [place]: value });
        }
        measure();
        then();
      },
      load(ohms: number) {
        if (!(ohms > 0)) throw new Error('a load has more than 0 ohms');
        load = ohms;
        measure();
        then();
      },
    }),
  };
}
