/** A speed controller for motors. It has a PWM output, and two outputs for the brake (A1) and the direction (A2). */
import { createCountdown } from './parts/countdown.mts';
import { toUpgradeResult } from './parts/firmwareHandlers.mts';
import type { BehaviourFactory, CommandHandler } from './device.mts';
import { parseFrequency, toHertz, clampFrequency, type Frequency } from './parts/frequency.mts';
import {
  areNumbersIn,
  baudRate,
  busAddress,
  createFieldHandlers,
  clamp,
  isNumberIn,
  onOff,
  integerUpTo,
} from './parts/ranges.mts';

/**
 * The highest possible frequencies: 150 kHz in normal mode, and 15 kHz in fine mode. The index is the value of
 * `fineMode`.
 */
const maxFrequencies: Frequency[] = [
  { gear: 3, value: 150 },
  { gear: 2, value: 150 },
];
/** The units of delays and running times, in ms. The index is the code of the unit. */
const timeUnits = [1000, 10, 100, 60_000];
/**
 * The levels of the outputs A1 and A2 for each value of the command "comp": 0 (brake), 1 (floating), 2 (forward) and 3
 * (reverse).
 */
const outputCombinations = [
  [0, 0],
  [1, 1],
  [1, 0],
  [0, 1],
] as const;

export const createMotor = (): BehaviourFactory => device => {
  /** The frequency of the output, and its limits. */
  const frequencies = { now: { gear: 2, value: 200 }, lower: { gear: 0, value: 1 }, upper: maxFrequencies[0]! };
  /** Each time consists of a number and the code of its unit. */
  const times = { delay: [0, 0], maxRunTime: [0, 0] };
  const state = {
    /** In fine mode, frequencies are limited to 15 kHz and duties have one decimal. */
    fineMode: 0,
    running: 0,
    /** Duties are in percent. In fine mode, they are in tenths of a percent. */
    duty: 45,
    dutyLower: 0,
    dutyUpper: 100,
    delayOn: 0,
    maxRunTimeOn: 0,
    startsAtPowerOn: 0,
    /** Whether the controller sends notices by WeChat. */
    notice: 0,
    lock: 0,
    /** How long a soft start takes, in seconds. A soft stop takes `softStop` seconds. */
    softStart: 3,
    softStartOn: 1,
    softStop: 3,
    softStopOn: 1,
    a1: 0,
    a2: 1,
    /** Whether the user sets A1 and A2 together, with the command "comp", instead of separately. */
    combined: 0,
    /** The level of A1 at which the motor brakes. */
    a1Active: 1,
    /** The level of A2 at which the motor turns forward. */
    a2Active: 1,
    /** Whether the analog input controls the duty. */
    analog: 0,
    rate: 9600,
    address: 1,
  };

  const reportStatus = () => {
    const { now, lower, upper } = frequencies;
    const isForward = Number(state.a2 === state.a2Active);
    const param = [
      [state.fineMode, now.value, now.gear, state.duty, state.running, state.dutyLower, state.dutyUpper],
      [lower.value, lower.gear, upper.value, upper.gear],
      [...times.delay, state.delayOn, ...times.maxRunTime, state.maxRunTimeOn],
      [state.startsAtPowerOn, isForward, state.notice, state.lock],
      [state.softStart, state.softStartOn, state.softStop, state.softStopOn],
      [state.a1, state.a2, state.combined, state.a1Active, state.a2Active, state.analog, state.rate, state.address],
    ].flat();
    // The controller behind the Wi-Fi module always uses baud rate 9600 and address 1. If the user sets other values,
    // the module can't reach the controller.
    device.sendReport('PROWT', { param, ERR: state.rate === 9600 && state.address === 1 ? 0 : 1 });
  };

  /**
   * Creates a handler that runs the callback and then replies with the device's status. The device replies even if the
   * callback has ignored an invalid value.
   */
  const createCommandHandler =
    (callback: (param: unknown) => unknown): CommandHandler =>
    ({ param }) => {
      callback(param);
      const { now, lower, upper } = frequencies;
      frequencies.now = clampFrequency(now, lower, upper);
      state.duty = clamp(state.duty, state.dutyLower, state.dutyUpper);
      reportStatus();
    };

  /** Starts the motor after the delay, and stops it after the longest running time. */
  const startStopTimer = createCountdown(device, () => {
    setRunning(1 - state.running);
    reportStatus();
  });
  /** Returns 0 if the delay or running time is switched off. */
  const getDurationInMs = (isOn: number, [value, unitCode]: number[]) => (isOn ? value! * timeUnits[unitCode!]! : 0);
  /** Starts (1) or stops (0) the motor. */
  const setRunning = (isRunning: number) => {
    startStopTimer.stop();
    state.running = isRunning;
    const maxRunTime = getDurationInMs(state.maxRunTimeOn, times.maxRunTime);
    if (isRunning && maxRunTime) startStopTimer.start(maxRunTime);
  };
  /** Starts the motor after the delay that the user has set, or immediately if there is none. */
  const startAfterDelay = () => {
    const delay = getDurationInMs(state.delayOn, times.delay);
    if (delay) startStopTimer.start(delay);
    else setRunning(1);
  };

  /** Returns the frequency, or the highest possible frequency of the present mode. */
  const limitFrequency = (frequency: Frequency) =>
    clampFrequency(frequency, { gear: 0, value: 0 }, maxFrequencies[state.fineMode]!);
  /**
   * Creates the handler that changes the frequency, or one of its limits. It ignores limits that are in the wrong
   * order.
   */
  const createFrequencyHandler = (name: keyof typeof frequencies) =>
    createCommandHandler(param => {
      if (!Array.isArray(param) || param.length !== 2) return;
      const [value, gear] = param as unknown[];
      const frequency = parseFrequency(gear, value);
      if (!frequency) return;
      const newFrequencies = { ...frequencies, [name]: limitFrequency(frequency) };
      const areLimitsInOrder = toHertz(newFrequencies.lower) <= toHertz(newFrequencies.upper);
      if (areLimitsInOrder) Object.assign(frequencies, newFrequencies);
    });
  /** Creates the handler that changes the duty, or one of its limits. It ignores limits that are in the wrong order. */
  const createDutyHandler = (name: 'duty' | 'dutyLower' | 'dutyUpper') =>
    createCommandHandler(param => {
      if (!isNumberIn(param, integerUpTo(state.fineMode ? 1000 : 100))) return;
      const newState = { ...state, [name]: param };
      const areLimitsInOrder = newState.dutyLower <= newState.dutyUpper;
      if (areLimitsInOrder) state[name] = param;
    });
  /**
   * Creates the handler that changes a delay or running time. The command contains a number and the code of its unit.
   */
  const createTimeHandler = (name: keyof typeof times) =>
    createCommandHandler(param => {
      if (areNumbersIn(param, [integerUpTo(9999), integerUpTo(3)])) times[name] = param;
    });
  /** Creates the handler of a command that sets an output to its active level (1) or to the other level (0). */
  const createOutputHandler = (output: 'a1' | 'a2') =>
    createCommandHandler(param => {
      if (!isNumberIn(param, onOff)) return;
      const activeLevel = state[`${output}Active`];
      state[output] = param ? activeLevel : 1 - activeLevel;
    });
  /**
   * Creates a handler that changes the active level of an output. If A1 and A2 are set separately, the handler also
   * inverts the output, so that a braking motor continues to brake.
   */
  const createActiveLevelHandler = (output: 'a1' | 'a2') =>
    createCommandHandler(param => {
      if (!isNumberIn(param, onOff) || param === state[`${output}Active`]) return;
      state[`${output}Active`] = param;
      if (!state.combined) state[output] = 1 - state[output];
    });

  return {
    reportStatus,
    reportUpgradeResult(err) {
      device.sendReport('ClientProducerToServer', { method: 'update', param: toUpgradeResult(err) });
      reportStatus();
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        pwm_sw: createCommandHandler(param => {
          if (param === 'close') setRunning(0);
          if (param === 'open' && !state.running) startAfterDelay();
        }),
        mode: createCommandHandler(param => {
          if (!isNumberIn(param, onOff) || param === state.fineMode) return;
          state.fineMode = param;
          // The unit of duties changes between percent and tenths of a percent.
          for (const name of ['duty', 'dutyLower', 'dutyUpper'] as const)
            state[name] = param ? state[name] * 10 : Math.floor(state[name] / 10);
          for (const name of ['lower', 'upper'] as const) frequencies[name] = limitFrequency(frequencies[name]);
        }),
        fre: createFrequencyHandler('now'),
        'f-n': createFrequencyHandler('lower'),
        'f-u': createFrequencyHandler('upper'),
        duty: createDutyHandler('duty'),
        'd-n': createDutyHandler('dutyLower'),
        'd-u': createDutyHandler('dutyUpper'),
        dly: createTimeHandler('delay'),
        opt: createTimeHandler('maxRunTime'),
        brake: createOutputHandler('a1'),
        dir: createOutputHandler('a2'),
        brake_t: createActiveLevelHandler('a1'),
        dir_t: createActiveLevelHandler('a2'),
        comp: createCommandHandler(param => {
          if (isNumberIn(param, integerUpTo(3))) [state.a1, state.a2] = outputCombinations[param]!;
        }),
        ...createFieldHandlers(
          state,
          {
            dly_sw: ['delayOn', onOff],
            opt_sw: ['maxRunTimeOn', onOff],
            st_time: ['softStart', integerUpTo(999)],
            st_sw: ['softStartOn', onOff],
            sp_time: ['softStop', integerUpTo(999)],
            sp_sw: ['softStopOn', onOff],
            control: ['combined', onOff],
            '0_10v': ['analog', onOff],
            pon: ['startsAtPowerOn', onOff],
            lock: ['lock', onOff],
            wechat: ['notice', onOff],
            slaveadd: ['address', busAddress],
            rate: ['rate', baudRate],
          },
          reportStatus,
        ),
      },
    },
  };
};
