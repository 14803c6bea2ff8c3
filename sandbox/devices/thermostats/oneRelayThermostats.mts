/**
 * Simulated thermostats, and controllers for the level of a liquid. They have one relay, which raises or lowers the
 * reading.
 */
import type { Device, BehaviourFactory } from '../device.mts';
import { clamp } from '../parts/ranges.mts';
import { chooseSteadyTarget } from '../parts/state.mts';
import { createThermostatController, settings, type ThermostatSeed } from './controller.mts';
import { baseState, faults, getNumber, positions, usesStartAndStop } from './positions.mts';
import { createInchingHandlers, createSwitchingDelay } from './switching.mts';

/**
 * Returns the readings at which the relay switches on (`start`) and off (`stop`). `direction` is 1 if the relay raises
 * the reading, and -1 if it lowers the reading.
 */
function getThresholds(state: unknown[]) {
  const direction = state[positions.direction] === 'H' ? 1 : -1;
  const first = getNumber(state, 'firstThreshold');
  const second = getNumber(state, 'secondThreshold');
  if (usesStartAndStop(state)) return { start: first, stop: second, direction };
  const [setPoint, hysteresis] = [first, second];
  return { start: setPoint - hysteresis * direction, stop: setPoint, direction };
}

/**
 * Returns a function that switches the relay according to the reading and the thresholds. That function returns the
 * value towards which the simulated reading moves.
 */
export function createTwoPointControl(device: Device, state: unknown[]) {
  const applySwitchingDelay = createSwitchingDelay(device, state);

  return function updateRelay() {
    // The order of the start and the stop temperature determines the direction.
    if (usesStartAndStop(state))
      state[positions.direction] =
        getNumber(state, 'firstThreshold') <= getNumber(state, 'secondThreshold') ? 'H' : 'C';

    const reading = getNumber(state, 'reading');
    const { start, stop, direction } = getThresholds(state);
    const isStartReached = (reading - start) * direction <= 0;
    const isStopReached = (reading - stop) * direction >= 0;
    const isAutomatic = state[positions.mode] === 'A';
    const isSensorLost = state[positions.fault] === faults.sensorLost;

    const mustStop = state[positions.emergencyStop] || (isAutomatic && (isSensorLost || isStopReached));
    if (mustStop) state[positions.relay] = 0;
    const canStart = isAutomatic && !mustStop && !state[positions.relay];
    const startsNow = applySwitchingDelay(canStart && isStartReached);
    if (startsNow) state[positions.relay] = 1;

    // The reading moves beyond the threshold at which the relay switches next.
    let target = start - 6 * direction;
    if (state[positions.relay]) target = stop + 12 * direction;
    else if (canStart && !isStartReached) target = chooseSteadyTarget(device, reading);
    return state[positions.unit] === '%' ? clamp(target, 0, 100) : target;
  };
}

/**
 * Updates the fault in the status array: too high, too low or none. If the sensor is lost, the fault stays unchanged.
 */
export function updateAlarm(state: unknown[], isTooHigh: boolean) {
  if (state[positions.fault] === faults.sensorLost) return;
  const isTooLow = state[positions.lowAlarmEnabled] && getNumber(state, 'reading') <= getNumber(state, 'lowAlarm');
  if (isTooHigh) state[positions.fault] = faults.tooHigh;
  else if (isTooLow) state[positions.fault] = faults.tooLow;
  else state[positions.fault] = faults.none;
}

const { wechat: _notices, led: _light, ...baseSettings } = settings;

/**
 * Creates a thermostat of the first family, or a level controller. In their status array, the model and the firmware
 * version are at the positions 20 and 21.
 */
export const createBaseThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const modelPosition = 20;
    const state: unknown[] = [...baseState];
    state[modelPosition] = 1101;
    state[modelPosition + 1] = 107;
    return createOneRelayController(device, seed, state, { modelPosition, settings: baseSettings });
  };

/**
 * Creates a thermostat of the second family. Unlike thermostats of the first family, it reports alarms, and has
 * settings for WeChat notices and for an LED.
 */
export const createThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...baseState, 1102, 107], {
      modelPosition: positions.model,
      settings,
      reportsAlarms: true,
    });

/**
 * Creates a thermostat whose screen in the app shows when the relay was on. The thermostat reports no alarms, because
 * this screen would show every alarm as a lost sensor. The status array has the same positions as in
 * `createThermostat`.
 */
export const createRunLogThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...baseState, 0, 0], { modelPosition: positions.model, settings });

function createOneRelayController(
  device: Device,
  seed: ThermostatSeed,
  state: unknown[],
  options: { modelPosition: number; settings: typeof settings; reportsAlarms?: true },
) {
  const updateRelay = createTwoPointControl(device, state);
  return createThermostatController(device, seed, {
    ...createInchingHandlers(device, state),
    state,
    settings: options.settings,
    controllerFirmware: { modelPosition: options.modelPosition },
    hasSchedule: true,
    updateOutputs() {
      if (options.reportsAlarms) {
        const isAboveAlarm = getNumber(state, 'reading') >= getNumber(state, 'highAlarm');
        updateAlarm(state, Boolean(state[positions.highAlarmEnabled]) && isAboveAlarm);
      }
      return updateRelay();
    },
  });
}
