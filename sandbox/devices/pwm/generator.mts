/** PWM signal generators with one and with two channels. */
import type { Behaviour, Device, BehaviourFactory, CommandHandler } from '../device.mts';
import { toHertz } from '../parts/frequency.mts';
import {
  areNumbersIn,
  createFieldHandlers,
  isNumberIn,
  onOff,
  roundedNumberBetween,
  integerUpTo,
} from '../parts/ranges.mts';
import { PwmChannel } from './PwmChannel.mts';

const degreeRange = roundedNumberBetween(0, 360, 1);

/**
 * Creates the status values that both kinds of generators have. `k1` and `k2` are lamps, `o1` and `o2` are outputs, and
 * `runTime` is the number of seconds since the start.
 *
 * With two channels, `workMode` is 0 if the channels are independent, 1 (sync) if they have the same frequency, and 2
 * (complement) if the second channel is on while the first is off. With one channel, it is 0 for normal, 1 for fine and
 * 2 for pulse mode.
 */
const createCommonState = (runState: number) => ({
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

interface GeneratorModel {
  code: number;
  state: ReturnType<typeof createCommonState>;
  channels: PwmChannel[];
  /** Returns the values that follow `power`, `runState`, `autoStart` and `workMode` in the status array. */
  getStatusValues: (signalMode: number) => number[];
  getLimits: () => unknown[];
  /** For each channel, the method of the command that sets its limits. */
  limitMethods: string[];
  /**
   * Adds the pulses of the given number of seconds to the counters. Stops the output of a channel that has reached its
   * fixed number of pulses.
   */
  countPulses: (seconds: number) => void;
  createHandlers: (reportStatus: () => void) => Record<string, CommandHandler>;
}

function createTwoChannelModel(): GeneratorModel {
  const state = { ...createCommonState(1), k1: 1, deadTime: 10, phaseShift: 0, phaseSwitch: 0 };
  const firstChannel = new PwmChannel({
    frequency: { gear: 3, value: 20 },
    duty: 800,
    limits: [0, 1, 3, 150, 1, 1000, 0, 50],
    inputVoltage: 330,
  });
  const secondChannel = new PwmChannel({
    frequency: { gear: 1, value: 100 },
    duty: 500,
    limits: [0, 10, 2, 500, 50, 950, 0, 33],
    inputVoltage: 125,
  });
  const isComplementMode = () => state.workMode === 2;
  /** In sync and complement mode, both channels have the frequency of the first channel. */
  const getFrequency = (channel: PwmChannel) => (state.workMode ? firstChannel : channel).frequency;
  /** Returns what the status array contains about a channel. */
  const getChannelValues = (channel: PwmChannel) => {
    // In complement mode, the second channel is on while the first is off.
    const isComplement = channel === secondChannel && isComplementMode();
    const { duty, enable, pulseCount } = isComplement ? firstChannel : channel;
    const { gear, value } = getFrequency(channel);
    return [
      gear,
      value,
      isComplement ? 1000 - duty : duty,
      channel.phase,
      enable,
      pulseCount,
      channel.fixedPulseEnable,
      channel.fixedPulseCount,
      channel.analogVoltage,
    ];
  };
  /** Creates the handlers for the phase and the switch of a channel. Their methods begin with `name`, such as "CH1". */
  const createChannelHandlers = (
    name: string,
    channel: PwmChannel,
    reportStatus: () => void,
  ): Record<string, CommandHandler> => ({
    ...createFieldHandlers(channel, { [`${name}-PHASE`]: ['phase', degreeRange] }, reportStatus),
    [`${name}-EN`]: ({ param }) => {
      const startsNow = param === 1 && !channel.enable;
      if (startsNow) channel.resetCounter();
      if (isNumberIn(param, onOff)) channel.enable = param;
      reportStatus();
    },
  });
  return {
    code: 1201,
    state,
    channels: [firstChannel, secondChannel],
    getStatusValues() {
      const { k1, k2, o1, o2, deadTime, phaseShift, phaseSwitch, runTime } = state;
      return [
        ...getChannelValues(firstChannel),
        ...getChannelValues(secondChannel),
        k1,
        k2,
        o1,
        o2,
        deadTime,
        phaseShift,
        phaseSwitch,
        Math.floor(runTime),
      ];
    },
    getLimits: () => [firstChannel.limits, secondChannel.limits],
    limitMethods: ['CH1-SETTING', 'CH2-SETTING'],
    countPulses(seconds) {
      const countingChannels = isComplementMode() ? [firstChannel] : [firstChannel, secondChannel];
      for (const channel of countingChannels) {
        if (!channel.enable) continue;
        const isCountReached = channel.addPulses(seconds * toHertz(getFrequency(channel)));
        if (isCountReached) channel.enable = 0;
      }
    },
    createHandlers: reportStatus => ({
      ...createChannelHandlers('CH1', firstChannel, reportStatus),
      ...createChannelHandlers('CH2', secondChannel, reportStatus),
      ...createFieldHandlers(
        state,
        {
          DEADTIME: ['deadTime', roundedNumberBetween(0, 999, 1)],
          PHASEOFFSET: ['phaseShift', degreeRange],
          SWOFFSET: ['phaseSwitch', onOff],
        },
        reportStatus,
      ),
    }),
  };
}

function createOneChannelModel(): GeneratorModel {
  const state = createCommonState(0);
  const channel = new PwmChannel({
    frequency: { gear: 0, value: 500 },
    duty: 250,
    limits: [0, 1, 3, 150, 1, 1000, 0, 33, 1, 60_000, 1, 60_000],
    inputVoltage: 248,
  });
  return {
    code: 1202,
    state,
    channels: [channel],
    getStatusValues(signalMode) {
      const { k1, k2, o1, o2, runTime } = state;
      return [
        channel.frequency.gear,
        channel.frequency.value,
        channel.duty,
        channel.positivePulse,
        channel.negativePulse,
        channel.pulseCount,
        channel.fixedPulseEnable,
        channel.fixedPulseCount,
        channel.analogVoltage,
        k1,
        k2,
        o1,
        o2,
        Math.floor(runTime),
        signalMode,
      ];
    },
    getLimits: () => channel.limits,
    limitMethods: ['CH-SETTING'],
    countPulses(seconds) {
      const period = Math.max(1, channel.positivePulse + channel.negativePulse);
      // In pulse mode, the user sets the duration of the pulses instead of the frequency.
      const pulsesPerSecond = state.workMode === 2 ? 1000 / period : toHertz(channel.frequency);
      const isCountReached = channel.addPulses(seconds * pulsesPerSecond);
      if (isCountReached) state.runState = 0;
    },
    createHandlers: reportStatus => ({
      P_PULSE: channel.createLimitedValueHandler('positivePulse', reportStatus),
      N_PULSE: channel.createLimitedValueHandler('negativePulse', reportStatus),
    }),
  };
}

function createGenerator(device: Device, model: GeneratorModel): Behaviour {
  const { state, channels } = model;
  /** The model code and the firmware version. */
  const modelAndVersion = [model.code, 109];
  /** The general settings, in the order in which the "SETTING" report contains them. */
  const setting = {
    signalMode: 0,
    outputsIndependent: 1,
    lock: 0,
    backlight: 4,
    beep: 1,
    timeControl: 0,
    timeLimit: 600,
  };

  const createReport = () => {
    const { power, runState, autoStart, workMode } = state;
    const param = [power, runState, autoStart, workMode, ...model.getStatusValues(setting.signalMode)];
    return { method: 'pwm_return', param, ERR: 0 };
  };
  const reportStatus = () => device.sendReport('PROWT', createReport());
  const reportSetting = () =>
    device.sendReport('PROWT', { method: 'SETTING', param: [...modelAndVersion, ...Object.values(setting)], ERR: 0 });
  const reportLimits = () => device.sendReport('PROWT', { method: 'CH-SETTING', param: model.getLimits(), ERR: 0 });

  let lastCountTime = device.environment.now();
  /** Starts (1) or stops (0) the outputs. A start resets the run time and the pulse counters. */
  const setRunState = (runState: number) => {
    if (runState && !state.runState) {
      lastCountTime = device.environment.now();
      state.runTime = 0;
      for (const channel of channels) channel.resetCounter();
    }
    state.runState = runState;
  };

  /** Returns a text that shows which outputs are running, to find out whether this has changed. */
  const formatRunStates = () => String([state.runState, ...channels.map(({ enable }) => enable)]);
  /** Updates the run time, the pulse counters and the measured voltages. Stops the outputs at the time limit. */
  const updateRunningOutputs = () => {
    const oldRunStates = formatRunStates();
    const secondsUntilLimit = setting.timeControl ? Math.max(0, setting.timeLimit - state.runTime) : Infinity;
    const elapsedSeconds = (device.environment.now() - lastCountTime) / 1000;
    const seconds = Math.min(secondsUntilLimit, elapsedSeconds);
    lastCountTime = device.environment.now();
    state.runTime += seconds;
    model.countPulses(seconds);
    for (const channel of channels) channel.updateVoltage(device.random());
    const isLimitReached = seconds === secondsUntilLimit;
    if (isLimitReached) setRunState(0);
    const hasStopped = formatRunStates() !== oldRunStates;
    if (hasStopped) reportStatus();
  };
  // The run time follows the sandbox clock, so that a test can reach the time limit by moving the clock.
  device.environment.runEvery(1000, () => {
    if (state.runState) updateRunningOutputs();
  });
  device.environment.runEvery(4000, () => {
    if (state.runState) reportStatus();
  });

  const createLimitHandler =
    (channel: PwmChannel): CommandHandler =>
    ({ param }) => {
      const oldStatus = String(createReport().param);
      channel.setLimits(param);
      reportLimits();
      // New limits can also change the frequency, the duty and the pulse times.
      const hasStatusChanged = String(createReport().param) !== oldStatus;
      if (hasStatusChanged) reportStatus();
    };

  const channelHandlers: Record<string, CommandHandler> = {};
  for (const [i, channel] of channels.entries()) {
    channelHandlers[model.limitMethods[i]!] = createLimitHandler(channel);
    Object.assign(channelHandlers, channel.createHandlers(`CH${i + 1}`, reportStatus));
  }

  return {
    reportStatus,
    controllerFirmware: { state: modelAndVersion, modelPosition: 0, upgradeStages: 'current', report: reportSetting },
    controls: {
      lamps(lampStates: unknown) {
        if (!areNumbersIn(lampStates, [onOff, onOff])) throw new Error('"lamps" takes K1 and K2, each 0 or 1');
        [state.k1, state.k2] = lampStates as [number, number];
        reportStatus();
      },
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        AutoRsp: () => device.reportEverySecond(createReport),
        SETTING: reportSetting,
        // Replies to the query for the limits. For a generator with one channel, the command that sets the limits has
        // the same method, so `channelHandlers` replaces this handler. The new handler also answers the query: it
        // ignores the query's `param`, which isn't a valid list of limits, and reports the limits.
        'CH-SETTING': reportLimits,
        ...channelHandlers,
        ...model.createHandlers(reportStatus),
        DEVICE({ param }) {
          if (isNumberIn(param, onOff) && param !== state.power) {
            state.power = param;
            setRunState(param && state.autoStart);
          }
          reportStatus();
        },
        ONOFF({ param }) {
          if (isNumberIn(param, onOff) && state.power) setRunState(param);
          reportStatus();
        },
        ...createFieldHandlers(
          state,
          { MODE: ['workMode', integerUpTo(2)], PON: ['autoStart', onOff], O1: ['o1', onOff], O2: ['o2', onOff] },
          reportStatus,
        ),
        ...createFieldHandlers(
          setting,
          {
            SIGEMODE: ['signalMode', integerUpTo(2)],
            OUTMODE: ['outputsIndependent', onOff],
            LOCK: ['lock', onOff],
            BACKLIGHT: ['backlight', roundedNumberBetween(1, 5)],
            BEEP: ['beep', onOff],
            TIMECTL: ['timeControl', onOff],
            OUTTIME: ['timeLimit', roundedNumberBetween(1, 60_000)],
          },
          reportSetting,
        ),
      },
    },
  };
}

const models = { dual: createTwoChannelModel, single: createOneChannelModel };

export const createPwmGenerator =
  (kind: keyof typeof models): BehaviourFactory =>
  device =>
    createGenerator(device, models[kind]());
