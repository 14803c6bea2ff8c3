/** One regulated value: all of a single regulator, and each channel of a multi-channel controller. */
import { deadline } from '../parts/deadline.mts';
import type { Device, CommandHandler } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { ownFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createRegulatorPrograms } from '../programs/regulatorPrograms.mts';
import type { StoredPrograms } from '../programs/store.mts';
import {
  between,
  createWriteHandlers,
  roundToTenth,
  onOff,
  parseNumbers,
  upTo,
  type WriteRule,
} from '../parts/ranges.mts';
import { idleTarget, stepTowards } from '../parts/state.mts';

/** The places of the status array. */
export const positions = {
  output: 0,
  mode: 1,
  power: 2,
  reading: 3,
  unit: 4,
  direction: 5,
  first: 6,
  second: 7,
  offset: 8,
  delayOn: 9,
  delay: 10,
  highOn: 11,
  high: 12,
  lowOn: 13,
  low: 14,
  fault: 15,
  beep: 16,
  lock: 17,
  shutdown: 18,
  kind: 19,
  work: 20,
  powerOn: 21,
  inching: 22,
  keepTime: 23,
};

const [AUTOMATIC, MANUAL] = [0, 1];
const value = between(-999.9, 999.9);

const plainSettings: Record<string, WriteRule> = {
  oprate: [positions.mode, upTo(2)],
  e_stop: [positions.power, onOff],
  sw_dly: [positions.delayOn, onOff],
  delay: [positions.delay, between(0, 9999)],
  sw_otp: [positions.highOn, onOff],
  otp: [positions.high, value],
  sw_ltp: [positions.lowOn, onOff],
  ltp: [positions.low, value],
  beep: [positions.beep, onOff],
  lock: [positions.lock, onOff],
  alaoff: [positions.shutdown, onOff],
  poweron: [positions.powerOn, upTo(2)],
  insh_sw: [positions.inching, onOff],
  insh_time: [positions.keepTime, upTo(99_999)],
};

export type ChannelSeed = Record<number, unknown> & { programs?: StoredPrograms };

/** `word` is that of the topic that it reports on; `after` follows each report of a change. */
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
  /** The odd kinds hold a set value and how far the reading may leave it. */
  const hasStartAndStop = () => valueAt(positions.kind) % 2 === 0;
  let isSensorLost = valueAt(positions.fault) === 1;
  const programs = createRegulatorPrograms(
    device,
    { state, topicName, updateAndReport, getOwnThresholds: () => [getOwnThresholds().on, getOwnThresholds().off] },
    storedPrograms,
  );

  const createSwitch = (output: number) => () => {
    state[positions.output] = output;
    updateAndReport();
  };
  const delayTimer = deadline(device, createSwitch(1));
  const releaseTimer = deadline(device, createSwitch(0));

  function getThresholds() {
    const program = programs.getThresholds();
    // A start above the stop cools or dries.
    return program
      ? { on: program[0]!, off: program[1]!, way: program[0]! > program[1]! ? -1 : 1 }
      : getOwnThresholds();
  }

  function getOwnThresholds() {
    const [first, second, way] = [
      valueAt(positions.first),
      valueAt(positions.second),
      valueAt(positions.direction) ? -1 : 1,
    ];
    return hasStartAndStop() ? { on: first, off: second, way } : { on: first - second * way, off: first, way };
  }

  function findFault() {
    if (isSensorLost) return 1;
    if (valueAt(positions.highOn) && valueAt(positions.reading) >= valueAt(positions.high)) return isHumidity() ? 4 : 2;
    if (valueAt(positions.lowOn) && valueAt(positions.reading) <= valueAt(positions.low)) return isHumidity() ? 5 : 3;
    return 0;
  }

  const isHalted = () => !valueAt(positions.power) || (valueAt(positions.shutdown) && valueAt(positions.fault));
  const isRegulating = () =>
    !isHalted() && !isSensorLost && (valueAt(positions.mode) === AUTOMATIC || programs.getThresholds());

  function updateState() {
    programs.stopIfBlocked();
    const { on, off, way } = getThresholds();
    const manual = valueAt(positions.mode) === MANUAL;
    state[positions.fault] = findFault();
    const isReached = (valueAt(positions.reading) - off) * way >= 0;
    const shouldStart =
      isRegulating() && !isReached && !valueAt(positions.output) && (valueAt(positions.reading) - on) * way <= 0;

    if (isHalted() || (!manual && (!isRegulating() || isReached))) state[positions.output] = 0;
    if (!shouldStart || !valueAt(positions.delayOn) || !valueAt(positions.delay)) {
      delayTimer.clear();
      if (shouldStart) state[positions.output] = 1;
    } else if (!delayTimer.isRunning) delayTimer.set(valueAt(positions.delay) * 1000);
    if (!manual || !valueAt(positions.output) || !valueAt(positions.inching)) releaseTimer.clear();
    state[positions.work] = (isHumidity() ? 4 : 0) + (way < 0 ? 2 : 0) + valueAt(positions.output);
  }

  function reportStatus() {
    device.sendReport(topicName, { method: 'tm_return', param: state, ...programs.getRunningPrograms(), ERR: 0 });
  }

  function updateAndReport() {
    updateState();
    reportStatus();
    onChanged();
  }

  /** Start and stop imply the direction. */
  function onThresholdChanged() {
    if (hasStartAndStop() && valueAt(positions.first) !== valueAt(positions.second))
      state[positions.direction] = Number(valueAt(positions.first) > valueAt(positions.second));
    updateAndReport();
  }

  function onSwitchedManually() {
    if (valueAt(positions.inching)) releaseTimer.set(valueAt(positions.keepTime) * 100);
    updateAndReport();
  }

  const handlers: Record<string, CommandHandler> = {
    find: reportStatus,
    ...ownFrequencyHandlers(device, reportStatus, topicName),
    ...programs.handlers,
    ...createWriteHandlers(state, plainSettings, updateAndReport),
    ...createWriteHandlers(
      state,
      { stemp: [positions.first, value], btemp: [positions.second, value] },
      onThresholdChanged,
      reportStatus,
    ),
    ...createWriteHandlers(state, { relay: [positions.output, onOff] }, onSwitchedManually, reportStatus),
    mode({ param }) {
      const [direction = valueAt(positions.direction)] = parseNumbers(param, onOff) ?? [];
      if (hasStartAndStop() && direction !== valueAt(positions.direction))
        state.splice(positions.first, 2, valueAt(positions.second), valueAt(positions.first));
      state[positions.direction] = direction;
      updateAndReport();
    },
    fix({ param }) {
      const [offset = valueAt(positions.offset)] = parseNumbers(param, between(-99.9, 99.9)) ?? [];
      state[positions.reading] = roundToTenth(valueAt(positions.reading) + offset - valueAt(positions.offset));
      state[positions.offset] = offset;
      updateAndReport();
    },
    rself: () =>
      device.sendUnnamedReport(topicName, {
        method: 'rself',
        param: [valueAt(positions.inching), valueAt(positions.keepTime)],
      }),
  };

  /** For the log; nothing where somebody switched it. */
  function getCause() {
    if (valueAt(positions.shutdown) && valueAt(positions.fault) > 1)
      return valueAt(positions.fault) % 2 ? causes.tooCold : causes.tooWarm;
    if (valueAt(positions.mode) === MANUAL || !valueAt(positions.power)) return undefined;
    if (isSensorLost) return causes.sensorLost;
    return [causes.heating, causes.cooling, causes.humidifying, causes.drying][valueAt(positions.work) >> 1];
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
    /** For whoever has written into the array: the output follows, and everybody is told. */
    updateAndReport,
    programs,
    /** A moment passes. Says whether that changed anything, and tells nobody. */
    simulate() {
      const before = String(state);
      const { on, off, way } = getThresholds();
      const [reading, isOn] = [valueAt(positions.reading), valueAt(positions.output)];
      const isBetween = (reading - on) * way > 0 && (reading - off) * way < 0;
      const isHolding = programs.isLoopRunning() || (!isOn && isRegulating() && isBetween);
      const target = isHolding ? idleTarget(device, reading) : isOn ? off + 12 * way : on - 6 * way;
      if (!isSensorLost)
        state[positions.reading] = stepTowards(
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
      sensor(there: boolean) {
        isSensorLost = !there;
        updateAndReport();
      },
    },
  };
}

export type Channel = ReturnType<typeof createChannel>;
