/** The speed controller for motors: a PWM output with limits and times, and two outputs for brake and direction. */
import { deadline } from './parts/deadline.mts';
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
  upTo,
} from './parts/ranges.mts';

/** The highest frequency in normal and in fine mode. */
const maxFrequencies: Frequency[] = [
  { gear: 3, value: 150 },
  { gear: 2, value: 150 },
];
/** Milliseconds of one step, by the code of a time. */
const stepDurations = [1000, 10, 100, 60_000];
/** The levels of A1 and A2 for brake, hanging, forward and reverse. */
const outputCombinations = [
  [0, 0],
  [1, 1],
  [1, 0],
  [0, 1],
] as const;

export const createMotor = (): BehaviourFactory => device => {
  const frequencies = { now: { gear: 2, value: 200 }, lower: { gear: 0, value: 1 }, upper: maxFrequencies[0]! };
  /** Each a value and its code. */
  const times = { delay: [0, 0], longest: [0, 0] };
  const state = {
    fine: 0,
    running: 0,
    /** Percent, in fine mode tenths of it. */
    duty: 45,
    dutyLower: 0,
    dutyUpper: 100,
    delayOn: 0,
    longestOn: 0,
    atPowerUp: 0,
    notice: 0,
    lock: 0,
    softStart: 3,
    softStartOn: 1,
    softStop: 3,
    softStopOn: 1,
    a1: 0,
    a2: 1,
    combined: 0,
    /** The levels that brake, and that turn forward. */
    a1Active: 1,
    a2Active: 1,
    analog: 0,
    rate: 9600,
    address: 1,
  };

  const toPair = ({ gear, value }: Frequency) => [value, gear];
  const reportStatus = () => {
    const s = state;
    const param = [
      [s.fine, ...toPair(frequencies.now), s.duty, s.running, s.dutyLower, s.dutyUpper],
      [...toPair(frequencies.lower), ...toPair(frequencies.upper)],
      [...times.delay, s.delayOn, ...times.longest, s.longestOn],
      [s.atPowerUp, Number(s.a2 === s.a2Active), s.notice, s.lock],
      [s.softStart, s.softStartOn, s.softStop, s.softStopOn],
      [s.a1, s.a2, s.combined, s.a1Active, s.a2Active, s.analog, s.rate, s.address],
    ].flat();
    // The controller behind the module keeps its own rate and address.
    device.sendReport('PROWT', { param, ERR: s.rate === 9600 && s.address === 1 ? 0 : 1 });
  };

  /** Every command is answered with the status, which shows whether it was taken. */
  const createCommandHandler =
    (callback: (param: unknown) => unknown): CommandHandler =>
    ({ param }) => {
      callback(param);
      const { now, lower, upper } = frequencies;
      frequencies.now = clampFrequency(now, lower, upper);
      state.duty = clamp(state.duty, state.dutyLower, state.dutyUpper);
      reportStatus();
    };

  const startStopTimer = deadline(device, () => {
    setRunning(1 - state.running);
    reportStatus();
  });
  /** 0 when that time is switched off. */
  const toMs = (on: number, [value, code]: number[]) => on * value! * stepDurations[code!]!;
  const setRunning = (isRunning: number) => {
    startStopTimer.clear();
    state.running = isRunning;
    const longest = toMs(state.longestOn, times.longest);
    if (isRunning && longest) startStopTimer.set(longest);
  };
  const startAfterDelay = () => {
    const delay = toMs(state.delayOn, times.delay);
    if (delay) startStopTimer.set(delay);
    else setRunning(1);
  };

  const limitFrequency = (frequency: Frequency) =>
    clampFrequency(frequency, { gear: 0, value: 0 }, maxFrequencies[state.fine]!);
  const setFrequency = (name: keyof typeof frequencies) =>
    createCommandHandler(param => {
      const frequency = Array.isArray(param) && param.length === 2 && parseFrequency(param[1], param[0]);
      if (!frequency) return;
      const next = { ...frequencies, [name]: limitFrequency(frequency) };
      if (toHertz(next.lower) <= toHertz(next.upper)) Object.assign(frequencies, next);
    });
  const setDuty = (name: 'duty' | 'dutyLower' | 'dutyUpper') =>
    createCommandHandler(param => {
      if (!isNumberIn(param, upTo(state.fine ? 1000 : 100))) return;
      const next = { ...state, [name]: param };
      if (next.dutyLower <= next.dutyUpper) state[name] = param;
    });
  const setTime = (name: keyof typeof times) =>
    createCommandHandler(param => {
      if (areNumbersIn(param, [upTo(9999), upTo(3)])) times[name] = param;
    });
  const setOutput = (output: 'a1' | 'a2') =>
    createCommandHandler(param => {
      if (isNumberIn(param, onOff)) state[output] = Number(param === state[`${output}Active`]);
    });
  /** A brake that is on stays on, so an output that stands by itself changes its level too. */
  const setActiveLevel = (output: 'a1' | 'a2') =>
    createCommandHandler(param => {
      if (!isNumberIn(param, onOff) || param === state[`${output}Active`]) return;
      state[`${output}Active`] = param;
      if (!state.combined) state[output] = 1 - state[output];
    });

  return {
    reportStatus,
    reportUpgradeResult(err) {
      device.sendReport('ClientProducerToServer', { method: 'update', param: err || 2 });
      reportStatus();
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        pwm_sw: createCommandHandler(param =>
          param === 'close' ? setRunning(0) : param === 'open' && !state.running && startAfterDelay(),
        ),
        mode: createCommandHandler(param => {
          if (!isNumberIn(param, onOff) || param === state.fine) return;
          state.fine = param;
          for (const name of ['duty', 'dutyLower', 'dutyUpper'] as const)
            state[name] = param ? state[name] * 10 : Math.floor(state[name] / 10);
          for (const name of ['lower', 'upper'] as const) frequencies[name] = limitFrequency(frequencies[name]);
        }),
        fre: setFrequency('now'),
        'f-n': setFrequency('lower'),
        'f-u': setFrequency('upper'),
        duty: setDuty('duty'),
        'd-n': setDuty('dutyLower'),
        'd-u': setDuty('dutyUpper'),
        dly: setTime('delay'),
        opt: setTime('longest'),
        brake: setOutput('a1'),
        dir: setOutput('a2'),
        brake_t: setActiveLevel('a1'),
        dir_t: setActiveLevel('a2'),
        comp: createCommandHandler(param => {
          if (isNumberIn(param, upTo(3))) [state.a1, state.a2] = outputCombinations[param]!;
        }),
        ...createFieldHandlers(
          state,
          {
            dly_sw: ['delayOn', onOff],
            opt_sw: ['longestOn', onOff],
            st_time: ['softStart', upTo(999)],
            st_sw: ['softStartOn', onOff],
            sp_time: ['softStop', upTo(999)],
            sp_sw: ['softStopOn', onOff],
            control: ['combined', onOff],
            '0_10v': ['analog', onOff],
            pon: ['atPowerUp', onOff],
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
