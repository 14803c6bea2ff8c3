/**
 * Simulates a regulator for one temperature or humidity. The regulator is either a separate device, or one channel of a
 * multi-channel controller.
 */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { causes } from '../parts/switchLog.mts';
import { createDeviceUploadFrequencyHandlers } from '../parts/uploadFrequency.mts';
import { createRegulatorPrograms } from '../programs/regulatorPrograms.mts';
import type { StoredPrograms } from '../programs/store.mts';
import {
  clamp,
  numberBetween,
  createWriteHandlers,
  roundToTenth,
  onOff,
  parseNumbers,
  integerUpTo,
  type WriteRule,
} from '../parts/ranges.mts';
import { chooseSteadyTarget, moveReadingTowards, writeValues } from '../parts/state.mts';

/**
 * Positions in the status array. `direction` is 0 if the output raises the reading, and 1 if it lowers the reading.
 * `powerOn` is the state of the output when the power returns after a failure. If `inching` is 1, an output that the
 * user has switched on switches itself off after `holdTime` tenths of a second.
 */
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

/** Two values of `mode`. In the third mode (2, smart), a program determines the thresholds. */
const [AUTOMATIC, MANUAL] = [0, 1];
/** The values of `fault`. */
const faults = { none: 0, sensorLost: 1, tooWarm: 2, tooCold: 3, tooHumid: 4, tooDry: 5 };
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

/** The readings at which the output switches on (`start`) and off (`stop`). */
interface Thresholds {
  start: number;
  stop: number;
  /** 1 if the output raises the reading, -1 if it lowers the reading. */
  direction: number;
}

type ValueName = keyof typeof positions;

/** The values in the status array that initially differ from the default, and the stored programs. */
export type ChannelSeed = Partial<Record<ValueName, unknown>> & { programs?: StoredPrograms };

/**
 * `topicName` is the topic of the channel's reports, without the MAC address. `onChanged` runs after each change, when
 * the channel has reported its status.
 */
export function createChannel(
  device: Device,
  topicName: string,
  { programs: storedPrograms, ...seed }: ChannelSeed = {},
  onChanged = () => {},
) {
  const state: unknown[] = [0, 0, 1, 21.6, 'C', 0, 20, 24, 0, 0, 5, 0, 60, 0, 2, 0, 1, 0, 0, 0, 0, 2, 0, 10];
  writeValues(state, positions, seed);
  const getValue = (name: ValueName) => Number(state[positions[name]]);
  const isHumidity = () => state[positions.unit] === '%';
  /** Whether the thresholds are a start and a stop value. Otherwise they are a set point and a hysteresis. */
  const hasStartAndStop = () => getValue('thresholdKind') % 2 === 0;
  let isSensorLost = getValue('fault') === faults.sensorLost;
  const programs = createRegulatorPrograms(
    device,
    {
      state,
      topicName,
      updateAndReport,
      getUserThresholds() {
        const { start, stop } = getUserThresholds();
        return [start, stop];
      },
    },
    storedPrograms,
  );

  /** Switches the output on (1) or off (0). */
  function switchOutputAndReport(output: number) {
    state[positions.output] = output;
    updateAndReport();
  }
  const delayTimer = createCountdown(device, () => switchOutputAndReport(1));
  const releaseTimer = createCountdown(device, () => switchOutputAndReport(0));

  /**
   * Returns the thresholds of the running program. If no program is running, returns the thresholds that the user has
   * set.
   */
  function getThresholds(): Thresholds {
    const programThresholds = programs.getProgramThresholds();
    if (!programThresholds) return getUserThresholds();
    const [start, stop] = programThresholds as [number, number];
    return { start, stop, direction: start > stop ? -1 : 1 };
  }

  function getUserThresholds(): Thresholds {
    const direction = getValue('direction') ? -1 : 1;
    const first = getValue('firstThreshold');
    const second = getValue('secondThreshold');
    if (hasStartAndStop()) return { start: first, stop: second, direction };
    const [setPoint, hysteresis] = [first, second];
    return { start: setPoint - hysteresis * direction, stop: setPoint, direction };
  }

  function getFaultCode() {
    if (isSensorLost) return faults.sensorLost;
    const isTooHigh = getValue('highAlarmEnabled') && getValue('reading') >= getValue('highAlarm');
    if (isTooHigh) return isHumidity() ? faults.tooHumid : faults.tooWarm;
    const isTooLow = getValue('lowAlarmEnabled') && getValue('reading') <= getValue('lowAlarm');
    if (isTooLow) return isHumidity() ? faults.tooDry : faults.tooCold;
    return faults.none;
  }

  /** Whether the output must stay off, even in manual mode. */
  const isHalted = () => !getValue('power') || Boolean(getValue('stopsOnAlarm') && getValue('fault'));
  /** Whether the regulator currently switches the output according to the reading and the thresholds. */
  const isRegulating = () => {
    const hasThresholds = getValue('mode') === AUTOMATIC || programs.getProgramThresholds() !== undefined;
    return hasThresholds && !isHalted() && !isSensorLost;
  };

  /** Updates the fault, the output and the work state after a change of the reading or a setting. */
  function updateState() {
    programs.stopIfBlocked();
    state[positions.fault] = getFaultCode();
    updateOutput();
    // The work state is 0 for heating, 2 for cooling, 4 for humidifying and 6 for drying. While the output is on, the
    // work state is one higher.
    const isLowering = getThresholds().direction < 0;
    state[positions.workState] = (isHumidity() ? 4 : 0) + (isLowering ? 2 : 0) + getValue('output');
  }

  function updateOutput() {
    const { start, stop, direction } = getThresholds();
    const isStartReached = (getValue('reading') - start) * direction <= 0;
    const isStopReached = (getValue('reading') - stop) * direction >= 0;
    const isManual = getValue('mode') === MANUAL;

    const mustStop = isHalted() || (!isManual && (!isRegulating() || isStopReached));
    if (mustStop) state[positions.output] = 0;

    const shouldStart = isRegulating() && isStartReached && !isStopReached && !getValue('output');
    if (shouldStart) startOutputAfterDelay();
    else delayTimer.stop();

    const isInching = isManual && getValue('output') && getValue('inching');
    if (!isInching) releaseTimer.stop();
  }

  /**
   * Switches the output on after the switching delay. If no switching delay is set, switches the output on immediately.
   */
  function startOutputAfterDelay() {
    const delaySeconds = getValue('switchingDelayEnabled') && getValue('switchingDelay');
    if (!delaySeconds) {
      delayTimer.stop();
      state[positions.output] = 1;
    } else if (!delayTimer.isRunning) {
      delayTimer.start(delaySeconds * 1000);
    }
  }

  function reportStatus() {
    device.sendReport(topicName, { method: 'tm_return', param: state, ...programs.getRunningPrograms(), ERR: 0 });
  }

  function updateAndReport() {
    updateState();
    reportStatus();
    onChanged();
  }

  /**
   * Runs after the user has changed a threshold. If the thresholds are a start and a stop value, their order determines
   * the direction: the output lowers the reading if the start value is above the stop value.
   */
  function updateDirectionAndReport() {
    const [start, stop] = [getValue('firstThreshold'), getValue('secondThreshold')];
    if (hasStartAndStop() && start !== stop) state[positions.direction] = Number(start > stop);
    updateAndReport();
  }

  /**
   * Runs after the user has switched the output. With inching, the output switches off after `holdTime` tenths of a
   * second.
   */
  function startInchingAndReport() {
    if (getValue('inching')) releaseTimer.start(getValue('holdTime') * 100);
    updateAndReport();
  }

  const handlers: Record<string, CommandHandler> = {
    find: reportStatus,
    ...createDeviceUploadFrequencyHandlers(device, reportStatus, topicName),
    ...programs.handlers,
    ...createWriteHandlers(state, settingRules, updateAndReport),
    ...createWriteHandlers(
      state,
      { stemp: [positions.firstThreshold, valueRange], btemp: [positions.secondThreshold, valueRange] },
      updateDirectionAndReport,
      reportStatus,
    ),
    ...createWriteHandlers(state, { relay: [positions.output, onOff] }, startInchingAndReport, reportStatus),
    /**
     * Changes whether the output raises or lowers the reading. The order of a start and a stop value must match this
     * direction, so they change places.
     */
    mode({ param }) {
      const [direction = getValue('direction')] = parseNumbers(param, onOff) ?? [];
      if (hasStartAndStop() && direction !== getValue('direction')) {
        const [start, stop] = [getValue('firstThreshold'), getValue('secondThreshold')];
        state[positions.firstThreshold] = stop;
        state[positions.secondThreshold] = start;
      }
      state[positions.direction] = direction;
      updateAndReport();
    },
    /** Changes the calibration offset of the sensor. The reading contains this offset, so it changes, too. */
    fix({ param }) {
      const [offset = getValue('offset')] = parseNumbers(param, numberBetween(-99.9, 99.9)) ?? [];
      state[positions.reading] = roundToTenth(getValue('reading') + offset - getValue('offset'));
      state[positions.offset] = offset;
      updateAndReport();
    },
    rself: () =>
      device.sendRawReport(topicName, {
        method: 'rself',
        param: [getValue('inching'), getValue('holdTime')],
      }),
  };

  /**
   * Returns why the regulator has switched the output, for the operation log. Returns `undefined` if the user has
   * switched the output.
   */
  function getSwitchCause() {
    // The log has no causes for humidity alarms, so they have the causes of temperature alarms.
    const causeByFault: Record<number, number> = {
      [faults.tooWarm]: causes.tooWarm,
      [faults.tooHumid]: causes.tooWarm,
      [faults.tooCold]: causes.tooCold,
      [faults.tooDry]: causes.tooCold,
    };
    const alarmCause = causeByFault[getValue('fault')];
    if (getValue('stopsOnAlarm') && alarmCause) return alarmCause;
    if (getValue('mode') === MANUAL || !getValue('power')) return undefined;
    if (isSensorLost) return causes.sensorLost;
    const causeByWorkState = [causes.heating, causes.cooling, causes.humidifying, causes.drying];
    return causeByWorkState[Math.floor(getValue('workState') / 2)];
  }

  /** Returns the value towards which the simulated reading moves. */
  function chooseTargetReading() {
    const { start, stop, direction } = getThresholds();
    const [reading, isOn] = [getValue('reading'), getValue('output')];
    const isBetween = (reading - start) * direction > 0 && (reading - stop) * direction < 0;
    if (programs.isLoopRunning() || (!isOn && isRegulating() && isBetween)) return chooseSteadyTarget(device, reading);
    return isOn ? stop + 12 * direction : start - 6 * direction;
  }

  updateState();
  device.switchLog.watchOutput({
    isOn: () => getValue('output'),
    getCause: getSwitchCause,
    getOutputId: () => ({ channel: topicName.split('_')[1] }),
  });
  return {
    state,
    topicName,
    handlers,
    hasStartAndStop,
    reportStatus,
    updateState,
    /** Call this after each change of `state`, to update the output and report the status. */
    updateAndReport,
    programs,
    /**
     * Moves the simulated reading by one step and updates the output. Doesn't send a report. Returns whether `state`
     * has changed.
     */
    simulateStep() {
      const before = String(state);
      const target = chooseTargetReading();
      const possibleTarget = isHumidity() ? clamp(target, 1, 99) : target;
      if (!isSensorLost) state[positions.reading] = moveReadingTowards(device, getValue('reading'), possibleTarget);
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
