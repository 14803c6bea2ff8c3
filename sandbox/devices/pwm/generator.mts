/** PWM signal generators with one and with two channels. */
import type { Family } from '../device.mts';
import { writes } from '../state.mts';

interface Layout {
  state: number[];
  places: Record<string, number>;
  /** Where the pulses of each channel are counted, and the seconds of work. */
  pulses: number[];
  seconds: number;
}

const both = { DEVICE: 0, PON: 2, MODE: 3, 'CH1-FREQ': 4, 'CH1-DUTY': 6, 'CH1-FSW': 10, 'CH1-FNUM': 11 };

const layouts = {
  single: {
    state: [1, 0, 0, 0, 0, 500, 250, 20, 60, 0, 0, 100, 0, 0, 0, 0, 0, 0, 0],
    places: { ...both, P_PULSE: 7, N_PULSE: 8, O1: 15, O2: 16 },
    pulses: [9],
    seconds: 17,
  },
  dual: {
    // Power, running, starts by itself, mode; two channels of nine places; lamps, outputs, what ties the channels.
    state: [1, 1, 0, 0, 3, 20, 800, 0, 1, 0, 0, 100, 0, 1, 100, 500, 0, 1, 0, 0, 100, 0, 1, 0, 0, 0, 10, 0, 0, 0],
    places: {
      ...both,
      'CH1-PHASE': 7,
      'CH1-EN': 8,
      'CH2-FREQ': 13,
      'CH2-DUTY': 15,
      'CH2-PHASE': 16,
      'CH2-EN': 17,
      'CH2-FSW': 19,
      'CH2-FNUM': 20,
      O1: 24,
      O2: 25,
      DEADTIME: 26,
      PHASEOFFSET: 27,
      SWOFFSET: 28,
    },
    pulses: [9, 18],
    seconds: 29,
  },
} satisfies Record<string, Layout>;

export const pwmGenerator =
  (kind: keyof typeof layouts): Family =>
  device => {
    const { places, pulses, seconds, ...layout }: Layout = layouts[kind];
    const state = [...layout.state];
    /** Model, its firmware, external signal, outputs apart, key lock, backlight, buzzer, time limit and its seconds. */
    const setting = [kind === 'dual' ? 1201 : 1202, 109, 0, 1, 0, 4, 1, 0, 600];
    const status = () => {
      if (!state[0]) state[1] = 0;
      device.say('PROWT', { method: 'pwm_return', param: state, ERR: 0 });
    };
    const tellSetting = () => device.say('PROWT', { method: 'SETTING', param: setting, ERR: 0 });
    device.live(state, () => {
      if (!state[1]) return;
      state[seconds]! += 4;
      for (const place of pulses) state[place] = (state[place]! + 4000) % 60_000;
    });
    return {
      status,
      chip: { state: setting, model: 0, numbering: 'current' },
      hears: {
        APPWT: {
          find: status,
          AutoRsp: status,
          SETTING: tellSetting,
          ...writes(state, { ...places, ONOFF: 1 }, status),
          ...writes(
            setting,
            { SIGEMODE: 2, OUTMODE: 3, LOCK: 4, BACKLIGHT: 5, BEEP: 6, TIMECTL: 7, OUTTIME: 8 },
            tellSetting,
          ),
        },
      },
    };
  };
