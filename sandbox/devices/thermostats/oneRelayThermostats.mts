/** Simulated thermostats and level controllers with one relay, which raises or lowers the reading. */
import type { Device, BehaviourFactory } from '../device.mts';
import { chooseIdleTarget } from '../parts/state.mts';
import {
  createThermostatController,
  usesStartAndStop,
  baseState,
  settings,
  type ThermostatSeed,
} from './controller.mts';
import { createInchingHandlers, createSwitchingDelay } from './switching.mts';

/**
 * Returns a function that switches the relay at its two thresholds. The function returns the value towards which the
 * reading now moves.
 */
export function createTwoPointControl(device: Device, state: unknown[]) {
  const applySwitchingDelay = createSwitchingDelay(device, state);
  return () => {
    const [reading, first, second] = [Number(state[3]), Number(state[6]), Number(state[7])];
    if (usesStartAndStop(state)) state[5] = first <= second ? 'H' : 'C';
    const direction = state[5] === 'H' ? 1 : -1;
    const [start, stop] = usesStartAndStop(state) ? [first, second] : [first - second * direction, first];
    const isAutomatic = state[1] === 'A';
    const isBlocked = state[18] || (isAutomatic && (state[15] === 1 || (reading - stop) * direction >= 0));
    if (isBlocked) state[0] = 0;
    if (applySwitchingDelay(isAutomatic && !isBlocked && !state[0] && (reading - start) * direction <= 0)) state[0] = 1;
    const isHolding = isAutomatic && !isBlocked && !state[0] && (reading - start) * direction > 0;
    const target = state[0]
      ? stop + 12 * direction
      : isHolding
        ? chooseIdleTarget(device, reading)
        : start - 6 * direction;
    return state[4] === '%' ? Math.min(100, Math.max(0, target)) : target;
  };
}

/** Writes a high or low alarm to position 15, unless the sensor is lost. */
export function updateAlarm(state: unknown[], isTooHigh: unknown) {
  const isTooLow = state[12] && Number(state[3]) <= Number(state[13]);
  if (state[15] !== 1) state[15] = isTooHigh ? 2 : isTooLow ? 3 : 0;
}

const { wechat: _notices, led: _light, ...baseSettings } = settings;

/**
 * The first thermostat family and the level controllers. Their model and firmware version are at positions 20 and 21.
 */
export const createBaseThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, baseState.toSpliced(20, 2, 1101, 107), {
      model: 20,
      settings: baseSettings,
    });

/** The second thermostat family. Its model and firmware version follow after `baseState`. */
export const createThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...baseState, 1102, 107], { model: 24, settings, reportsAlarms: true });

/**
 * The relay thermostat. It has the same status array as the second family, but reports no alarms, because its screen in
 * the app shows every fault as a lost sensor.
 */
export const createRelayThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...baseState, 0, 0], { model: 24, settings });

function createOneRelayController(
  device: Device,
  seed: ThermostatSeed,
  state: unknown[],
  options: { model: number; settings: typeof settings; reportsAlarms?: true },
) {
  const updateRelay = createTwoPointControl(device, state);
  return createThermostatController(device, seed, {
    ...createInchingHandlers(device, state),
    state,
    settings: options.settings,
    chip: { modelPosition: options.model },
    hasSchedule: true,
    updateOutputs() {
      if (options.reportsAlarms) updateAlarm(state, state[10] && Number(state[3]) >= Number(state[11]));
      return updateRelay();
    },
  });
}
