/**
 * A simulated thermostat with a panel. The user changes most settings on this panel, not in the app. The thermostat
 * counts how long it has been operating, and how long there has been an alarm. In the app, it has the same screen as
 * the devices of `createRunLogThermostat`.
 */
import type { BehaviourFactory } from '../device.mts';
import { chooseSteadyTarget } from '../parts/state.mts';
import { createThermostatController, settings, type ThermostatSeed } from './controller.mts';
import { baseState, faults, getNumber, positions as commonPositions } from './positions.mts';
import { createInchingHandlers } from './switching.mts';

/**
 * Positions in the status array. The positions that are listed after `commonPositions` have a different meaning in
 * other thermostats.
 */
const positions = {
  ...commonPositions,
  unused: 1,
  alarmSeconds: 5,
  /** The output switches when the reading differs from the set point by this many degrees. */
  fluctuation: 7,
  /** The period that the app shows next to `fluctuation`, in minutes. */
  fluctuationPeriod: 8,
  firmware: 11,
  model: 12,
  operatingSeconds: 14,
  /** 1 if the status array contains the firmware version a second time, at `secondFirmware`. */
  hasSecondFirmware: 21,
  secondFirmware: 33,
};

/** The alarm starts when the reading is this many degrees above the set point. */
const ALARM_DIFFERENCE = 8;

export const createPanelThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState, ...Array.from({ length: 10 }, () => 0)];
    state[positions.unused] = 0;
    state[positions.alarmSeconds] = 540;
    state[positions.fluctuation] = 1.5;
    state[positions.fluctuationPeriod] = 30;
    state[positions.operatingSeconds] = 18_420;
    state[positions.hasSecondFirmware] = 1;
    /** The model code and the firmware version. */
    const modelAndVersion = [1106, 107];
    let timesCountedUntil = device.environment.now();

    const updateOperatingAndAlarmTime = () => {
      const seconds = Math.floor((device.environment.now() - timesCountedUntil) / 1000);
      timesCountedUntil += seconds * 1000;
      state[positions.operatingSeconds] = Number(state[positions.operatingSeconds]) + seconds;
      if (state[positions.fault] === faults.tooHigh)
        state[positions.alarmSeconds] = Number(state[positions.alarmSeconds]) + seconds;
    };

    const updateOutputs = () => {
      updateOperatingAndAlarmTime();
      const [model, firmware] = modelAndVersion;
      // Here, the firmware version comes before the model, and is reported twice. So an upgrade can't write it
      // directly.
      state[positions.model] = model;
      state[positions.firmware] = firmware;
      state[positions.secondFirmware] = firmware;

      const setPoint = getNumber(state, 'firstThreshold');
      const fluctuation = Number(state[positions.fluctuation]);
      const difference = getNumber(state, 'reading') - setPoint;
      if (state[positions.fault] !== faults.sensorLost)
        state[positions.fault] = difference >= ALARM_DIFFERENCE ? faults.tooHigh : faults.none;

      const isBlocked = state[positions.fault] || state[positions.emergencyStop];
      if (isBlocked || difference >= fluctuation) state[positions.relay] = 0;
      else if (difference <= -fluctuation) state[positions.relay] = 1;

      if (state[positions.relay]) return setPoint + 6;
      const isHolding = !isBlocked && Math.abs(difference) < fluctuation;
      return isHolding ? chooseSteadyTarget(device, getNumber(state, 'reading')) : setPoint - 6;
    };

    return createThermostatController(device, seed, {
      ...createInchingHandlers(device, state),
      state,
      settings: { wechat: settings['wechat']!, stop: settings['stop']! },
      updateOutputs,
      hasSchedule: true,
      controllerFirmware: { state: modelAndVersion, modelPosition: 0 },
    });
  };
