/** A simulated regulator: either a device of its own, or one channel of a multi-channel controller. */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { createDeviceFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createRegulatorPrograms } from '../programs/regulatorPrograms.mts';
import type { StoredPrograms } from '../programs/store.mts';
import {
  numberBetween,
  createWriteHandlers,
  roundToTenth,
  onOff,
  parseNumbers,
  integerUpTo,
  type WriteRule,
} from '../parts/ranges.mts';
import { chooseIdleTarget, moveReadingTowards } from '../parts/state.mts';

/** Positions in the status array. */
export const positions = {
  output: 0,
  mode: 1,
  power: 2,
  reading: 3,
  unit: 4,
  direction: 5,
  firstThreshold: 6,
  secondThreshold: 7,
  offset: 8,
  switchingDelayEnabled: 9,
  switchingDelay: 10,
  highAlarmEnabled: 11,
  highAlarm: 12,
  lowAlarmEnabled: 13,
  lowAlarm: 14,
  fault: 15,
  buzzer: 16,
  keyLock: 17,
  stopsOnAlarm: 18,
  thresholdKind: 19,
  workState: 20,
  powerOn: 21,
  inching: 22,
  holdTime: 23,
};

const [AUTOMATIC, MANUAL] = [0, 1];
const valueRange = numberBetween(-999.9, 999.9);

const settingRules: Record<string, WriteRule> = {
  oprate: [positions.mode, integerUpTo(2)],
  e_stop: [positions.power, onOff],
  sw_dly: [positions.switchingDelayEnabled, onOff],
  delay: [positions.switchingDelay, numberBetween(0, 9999)],
  sw_otp: [positions.highAlarmEnabled, onOff],
  otp: [positions.highAlarm, valueRange],
  sw_ltp: [positions.lowAlarmEnabled, onOff],
  ltp: [positions.lowAlarm, valueRange],
  beep: [positions.buzzer, onOff],
  lock: [positions.keyLock, onOff],
  alaoff: [positions.stopsOnAlarm, onOff],
  poweron: [positions.powerOn, integerUpTo(2)],
  insh_sw: [positions.inching, onOff],
  insh_time: [positions.holdTime, integerUpTo(99_999)],
};

export type ChannelSeed = Record<number, unknown> & { programs?: StoredPrograms };

/** Reports on the topic `topicName`, and calls `onChanged` after the report of each change. */
export function createChannel(
  device: Device,
  topicName: string,
  { programs: storedPrograms, ...seed }: ChannelSeed = {},
  onChanged = () => {},
) {
  const state: unknown[] = [0, 0, 1, 21.6, 'C', 0, 20, 24, 0, 0, 5, 0, 60, 0, 2, 0, 1, 0, 0, 0, 0, 2, 0, 10];
  Object.assign(state, seed);
  const valueAt = (position: number) => Number(state[position]);
  const isHumidity = () => state[positions.unit] === '%';
  /** Whether the thresholds are a start and a stop value. Otherwise they are a set point and a hysteresis. */
  const hasStartAndStop = () => valueAt(positions.thresholdKind) % 2 === 0;
  let isSensorLost = valueAt(positions.fault) === 1;
  const programs = createRegulatorPrograms(
    device,
    { state, topicName, updateAndReport, getOwnThresholds: () => [getOwnThresholds().on, getOwnThresholds().off] },
    storedPrograms,
  );

  const createOutputSwitch = (output: number) => () => {
    state[positions.output] = output;
    updateAndReport();
  };
  const delayTimer = createCountdown(device, createOutputSwitch(1));
  const releaseTimer = createCountdown(device, createOutputSwitch(0));

  function getThresholds() {
    const program = programs.getThresholds();
    // If the start is above the stop, the output cools or dries.
    return program
      ? { on: program[0]!, off: program[1]!, sign: program[0]! > program[1]! ? -1 : 1 }
      : getOwnThresholds();
  }

  /**
   * The output switches on when the reading reaches `on`, and off when it reaches `off`. `sign` is 1 if the output
   * raises the reading, and -1 if it lowers it.
   */
  function getOwnThresholds() {
    const [first, second, sign] = [
      valueAt(positions.firstThreshold),
      valueAt(positions.secondThreshold),
      valueAt(positions.direction) ? -1 : 1,
    ];
    return hasStartAndStop() ? { on: first, off: second, sign } : { on: first - second * sign, off: first, sign };
  }

  function getFaultCode() {
    if (isSensorLost) return 1;
    if (valueAt(positions.highAlarmEnabled) && valueAt(positions.reading) >= valueAt(positions.highAlarm))
      return isHumidity() ? 4 : 2;
    if (valueAt(positions.lowAlarmEnabled) && valueAt(positions.reading) <= valueAt(positions.lowAlarm))
      return isHumidity() ? 5 : 3;
    return 0;
  }

  const isHalted = () => !valueAt(positions.power) || (valueAt(positions.stopsOnAlarm) && valueAt(positions.fault));
  const isRegulating = () =>
    !isHalted() && !isSensorLost && (valueAt(positions.mode) === AUTOMATIC || programs.getThresholds());

  function updateState() {
    programs.stopIfBlocked();
    const { on, off, sign } = getThresholds();
    const isManual = valueAt(positions.mode) === MANUAL;
    state[positions.fault] = getFaultCode();
    const isStopReached = (valueAt(positions.reading) - off) * sign >= 0;
    const shouldStart =
      isRegulating() && !isStopReached && !valueAt(positions.output) && (valueAt(positions.reading) - on) * sign <= 0;

    if (isHalted() || (!isManual && (!isRegulating() || isStopReached))) state[positions.output] = 0;
    if (!shouldStart || !valueAt(positions.switchingDelayEnabled) || !valueAt(positions.switchingDelay)) {
      delayTimer.stop();
      if (shouldStart) state[positions.output] = 1;
    } else if (!delayTimer.isRunning) delayTimer.start(valueAt(positions.switchingDelay) * 1000);
    if (!isManual || !valueAt(positions.output) || !valueAt(positions.inching)) releaseTimer.stop();
    state[positions.workState] = (isHumidity() ? 4 : 0) + (sign < 0 ? 2 : 0) + valueAt(positions.output);
  }

  function reportStatus() {
    device.sendReport(topicName, { method: 'tm_return', param: state, ...programs.getRunningPrograms(), ERR: 0 });
  }

  function updateAndReport() {
    updateState();
    reportStatus();
    onChanged();
  }

  /** The order of start and stop determines the direction. */
  function updateDirectionAndReport() {
    if (hasStartAndStop() && valueAt(positions.firstThreshold) !== valueAt(positions.secondThreshold))
      state[positions.direction] = Number(valueAt(positions.firstThreshold) > valueAt(positions.secondThreshold));
    updateAndReport();
  }

  function startInchingAndReport() {
    if (valueAt(positions.inching)) releaseTimer.start(valueAt(positions.holdTime) * 100);
    updateAndReport();
  }

  const handlers: Record<string, CommandHandler> = {
    find: reportStatus,
    ...createDeviceFrequencyHandlers(device, reportStatus, topicName),
    ...programs.handlers,
    ...createWriteHandlers(state, settingRules, updateAndReport),
    ...createWriteHandlers(
      state,
      { stemp: [positions.firstThreshold, valueRange], btemp: [positions.secondThreshold, valueRange] },
      updateDirectionAndReport,
      reportStatus,
    ),
    ...createWriteHandlers(state, { relay: [positions.output, onOff] }, startInchingAndReport, reportStatus),
    mode({ param }) {
      const [direction = valueAt(positions.direction)] = parseNumbers(param, onOff) ?? [];
      if (hasStartAndStop() && direction !== valueAt(positions.direction))
        state.splice(
          positions.firstThreshold,
          2,
          valueAt(positions.secondThreshold),
          valueAt(positions.firstThreshold),
        );
      state[positions.direction] = direction;
      updateAndReport();
    },
    fix({ param }) {
      const [offset = valueAt(positions.offset)] = parseNumbers(param, numberBetween(-99.9, 99.9)) ?? [];
      state[positions.reading] = roundToTenth(valueAt(positions.reading) + offset - valueAt(positions.offset));
      state[positions.offset] = offset;
      updateAndReport();
    },
    rself: () =>
      device.sendRawReport(topicName, {
        method: 'rself',
        param: [valueAt(positions.inching), valueAt(positions.holdTime)],
      }),
  };

  /** The reason why the output has switched, for the log. `undefined` if the device didn't switch it by itself. */
  function getCause() {
    if (valueAt(positions.stopsOnAlarm) && valueAt(positions.fault) > 1)
      return valueAt(positions.fault) % 2 ? causes.tooCold : causes.tooWarm;
    if (valueAt(positions.mode) === MANUAL || !valueAt(positions.power)) return undefined;
    if (isSensorLost) return causes.sensorLost;
    return [causes.heating, causes.cooling, causes.humidifying, causes.drying][valueAt(positions.workState) >> 1];
  }

  updateState();
  device.switchLog.watchOutput({
    isOn: () => valueAt(positions.output),
    getCause,
    getOutputId: () => ({ channel: topicName.split('_')[1] }),
  });
  return {
    state,
    topicName,
    handlers,
    reportStatus,
    updateState,
    /** Call this after each change of `state`, to update the output and report the status. */
    updateAndReport,
    programs,
    /** Moves the reading by one step, without a report. Returns whether the state has changed. */
    simulateStep() {
      const before = String(state);
      const { on, off, sign } = getThresholds();
      const [reading, isOn] = [valueAt(positions.reading), valueAt(positions.output)];
      const isBetween = (reading - on) * sign > 0 && (reading - off) * sign < 0;
      const isHolding = programs.isLoopRunning() || (!isOn && isRegulating() && isBetween);
      const target = isHolding ? chooseIdleTarget(device, reading) : isOn ? off + 12 * sign : on - 6 * sign;
      if (!isSensorLost)
        state[positions.reading] = moveReadingTowards(
          device,
          valueAt(positions.reading),
          isHumidity() ? Math.min(99, Math.max(1, target)) : target,
        );
      updateState();
      return String(state) !== before;
    },
    controls: {
      ...programs.controls,
      reading(reading: number) {
        state[positions.reading] = reading;
        updateAndReport();
      },
      sensor(isPresent: boolean) {
        isSensorLost = !isPresent;
        updateAndReport();
      },
    },
  };
}

export type Channel = ReturnType<typeof createChannel>;
