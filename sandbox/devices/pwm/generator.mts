/** PWM signal generators with one and with two channels. */
import type { Behaviour, Device, Family, Reaction } from '../device.mts';
import { hertz } from '../parts/frequency.mts';
import { allFit, checkedFields, fits, onOff, stepped, upTo } from '../parts/ranges.mts';
import { Channel } from './channel.mts';

const DEGREES = stepped(0, 360, 1);

/** What both kinds have. `runTime` counts the seconds since the output was started. */
const panel = (runState: number) => ({
  power: 1,
  runState,
  autoStart: 0,
  workMode: 0,
  k1: 0,
  k2: 0,
  o1: 0,
  o2: 0,
  runTime: 0,
});

interface Model {
  code: number;
  state: ReturnType<typeof panel>;
  channels: Channel[];
  /** What the status holds behind power, running, auto start and mode. */
  slots: (signalMode: number) => number[];
  limits: () => unknown[];
  /** The methods that write the limits, channel by channel. */
  limitWrites: string[];
  /** The output runs for so long. */
  run: (seconds: number) => void;
  hears: (status: () => void) => Record<string, Reaction>;
}

function dual(): Model {
  const state = { ...panel(1), k1: 1, deadTime: 10, phaseShift: 0, phaseSwitch: 0 };
  const one = new Channel({
    frequency: { gear: 3, value: 20 },
    duty: 800,
    limits: [0, 1, 3, 150, 1, 1000, 0, 50],
    input: 330,
  });
  const two = new Channel({
    frequency: { gear: 1, value: 100 },
    duty: 500,
    limits: [0, 10, 2, 500, 50, 950, 0, 33],
    input: 125,
  });
  const complement = () => state.workMode === 2;
  /** In sync and complement mode both have the first one's frequency. */
  const frequency = (channel: Channel) => (state.workMode ? one : channel).frequency;
  const group = (channel: Channel) => {
    const follows = channel === two && complement();
    const { duty, enable, pulseCount } = follows ? one : channel;
    const { gear, value } = frequency(channel);
    const { phase, fixedPulseEnable, fixedPulseCount, analogVoltage } = channel;
    const wave = [gear, value, follows ? 1000 - duty : duty, phase];
    return [...wave, enable, pulseCount, fixedPulseEnable, fixedPulseCount, analogVoltage];
  };
  const own = (name: string, channel: Channel, status: () => void): Record<string, Reaction> => ({
    ...checkedFields(channel, { [`${name}-PHASE`]: ['phase', DEGREES] }, status),
    [`${name}-EN`]: ({ param }) => {
      if (param === 1 && !channel.enable) channel.countAnew();
      if (fits(param, onOff)) channel.enable = param;
      status();
    },
  });
  return {
    code: 1201,
    state,
    channels: [one, two],
    slots() {
      const { k1, k2, o1, o2, deadTime, phaseShift, phaseSwitch, runTime } = state;
      return [...group(one), ...group(two), k1, k2, o1, o2, deadTime, phaseShift, phaseSwitch, Math.floor(runTime)];
    },
    limits: () => [one.limits, two.limits],
    limitWrites: ['CH1-SETTING', 'CH2-SETTING'],
    run(seconds) {
      for (const channel of complement() ? [one] : [one, two])
        if (channel.enable && channel.pulse(seconds * hertz(frequency(channel)))) channel.enable = 0;
    },
    hears: status => ({
      ...own('CH1', one, status),
      ...own('CH2', two, status),
      ...checkedFields(
        state,
        {
          DEADTIME: ['deadTime', stepped(0, 999, 1)],
          PHASEOFFSET: ['phaseShift', DEGREES],
          SWOFFSET: ['phaseSwitch', onOff],
        },
        status,
      ),
    }),
  };
}

function single(): Model {
  const state = panel(0);
  const channel = new Channel({
    frequency: { gear: 0, value: 500 },
    duty: 250,
    limits: [0, 1, 3, 150, 1, 1000, 0, 33, 1, 60_000, 1, 60_000],
    input: 248,
  });
  return {
    code: 1202,
    state,
    channels: [channel],
    slots(signalMode) {
      const { frequency, duty, positivePulse, negativePulse, fixedPulseEnable, fixedPulseCount } = channel;
      const { k1, k2, o1, o2, runTime } = state;
      const wave = [frequency.gear, frequency.value, duty, positivePulse, negativePulse];
      const counter = [channel.pulseCount, fixedPulseEnable, fixedPulseCount];
      return [...wave, ...counter, channel.analogVoltage, k1, k2, o1, o2, Math.floor(runTime), signalMode];
    },
    limits: () => channel.limits,
    limitWrites: ['CH-SETTING'],
    run(seconds) {
      const period = Math.max(1, channel.positivePulse + channel.negativePulse);
      const rate = state.workMode === 2 ? 1000 / period : hertz(channel.frequency);
      if (channel.pulse(seconds * rate)) state.runState = 0;
    },
    hears: status => ({
      P_PULSE: channel.sets('positivePulse', status),
      N_PULSE: channel.sets('negativePulse', status),
    }),
  };
}

function generator(device: Device, model: Model): Behaviour {
  const { state, channels } = model;
  /** Model code and firmware. */
  const chip = [model.code, 109];
  /** In the order of the report. */
  const setting = { signalMode: 0, outputsApart: 1, lock: 0, backlight: 4, beep: 1, timeControl: 0, timeLimit: 600 };

  const report = () => {
    const { power, runState, autoStart, workMode } = state;
    const param = [power, runState, autoStart, workMode, ...model.slots(setting.signalMode)];
    return { method: 'pwm_return', param, ERR: 0 };
  };
  const status = () => device.say('PROWT', report());
  const tellSetting = () =>
    device.say('PROWT', { method: 'SETTING', param: [...chip, ...Object.values(setting)], ERR: 0 });
  const tellLimits = () => device.say('PROWT', { method: 'CH-SETTING', param: model.limits(), ERR: 0 });

  let ranUntil = device.world.now();
  const run = (runState: number) => {
    if (runState && !state.runState) {
      ranUntil = device.world.now();
      state.runTime = 0;
      for (const channel of channels) channel.countAnew();
    }
    state.runState = runState;
  };

  const running = () => String([state.runState, ...channels.map(({ enable }) => enable)]);
  // By the desk's clock, so that moving it ahead uses the time limit up.
  device.world.every(1000, () => {
    if (!state.runState) return;
    const before = running();
    const left = setting.timeControl ? Math.max(0, setting.timeLimit - state.runTime) : Infinity;
    const seconds = Math.min(left, (device.world.now() - ranUntil) / 1000);
    ranUntil = device.world.now();
    state.runTime += seconds;
    model.run(seconds);
    for (const channel of channels) channel.measure(device.random());
    if (seconds === left) run(0);
    if (running() !== before) status();
  });
  device.world.every(4000, () => state.runState && status());

  const limitWrite =
    (channel: Channel): Reaction =>
    ({ param }) => {
      const before = String(report().param);
      channel.limit(param);
      tellLimits();
      if (String(report().param) !== before) status();
    };

  return {
    status,
    chip: { state: chip, model: 0, numbering: 'current', tell: tellSetting },
    controls: {
      lamps(lit: unknown) {
        if (!allFit(lit, [onOff, onOff])) throw new Error('"lamps" takes K1 and K2, each 0 or 1');
        [state.k1, state.k2] = lit as [number, number];
        status();
      },
    },
    hears: {
      APPWT: {
        find: status,
        AutoRsp: () => device.keepTelling(report),
        SETTING: tellSetting,
        // The single generator's write has the name of the query, and answers that too: 0 is no list of limits.
        'CH-SETTING': tellLimits,
        ...Object.fromEntries(model.limitWrites.map((method, i) => [method, limitWrite(channels[i]!)])),
        ...Object.fromEntries(channels.flatMap((channel, i) => Object.entries(channel.hears(`CH${i + 1}`, status)))),
        ...model.hears(status),
        DEVICE({ param }) {
          if (fits(param, onOff) && param !== state.power) {
            state.power = param;
            run(param && state.autoStart);
          }
          status();
        },
        ONOFF({ param }) {
          if (fits(param, onOff) && state.power) run(param);
          status();
        },
        ...checkedFields(
          state,
          { MODE: ['workMode', upTo(2)], PON: ['autoStart', onOff], O1: ['o1', onOff], O2: ['o2', onOff] },
          status,
        ),
        ...checkedFields(
          setting,
          {
            SIGEMODE: ['signalMode', upTo(2)],
            OUTMODE: ['outputsApart', onOff],
            LOCK: ['lock', onOff],
            BACKLIGHT: ['backlight', stepped(1, 5)],
            BEEP: ['beep', onOff],
            TIMECTL: ['timeControl', onOff],
            OUTTIME: ['timeLimit', stepped(1, 60_000)],
          },
          tellSetting,
        ),
      },
    },
  };
}

const models = { dual, single };

export const pwmGenerator =
  (kind: keyof typeof models): Family =>
  device =>
    generator(device, models[kind]());
