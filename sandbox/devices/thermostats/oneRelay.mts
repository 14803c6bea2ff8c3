/** Thermostats and level controllers with one relay that raises or lowers the reading. */
import type { Device, BehaviourFactory } from '../device.mts';
import { idleTarget } from '../parts/state.mts';
import { createController, isStartStop, plainState, settings, type ThermostatSeed } from './controller.mts';
import { createInching, createSwitchingDelay } from './switching.mts';

/** Switches the relay between two thresholds, and says where that takes the reading. */
export function createTwoPointControl(device: Device, state: unknown[]) {
  const mayStart = createSwitchingDelay(device, state);
  return () => {
    const [reading, first, second] = [Number(state[3]), Number(state[6]), Number(state[7])];
    if (isStartStop(state)) state[5] = first <= second ? 'H' : 'C';
    const direction = state[5] === 'H' ? 1 : -1;
    const [start, stop] = isStartStop(state) ? [first, second] : [first - second * direction, first];
    const automatic = state[1] === 'A';
    const isBlocked = state[18] || (automatic && (state[15] === 1 || (reading - stop) * direction >= 0));
    if (isBlocked) state[0] = 0;
    if (mayStart(automatic && !isBlocked && !state[0] && (reading - start) * direction <= 0)) state[0] = 1;
    const isHolding = automatic && !isBlocked && !state[0] && (reading - start) * direction > 0;
    const target = state[0] ? stop + 12 * direction : isHolding ? idleTarget(device, reading) : start - 6 * direction;
    return state[4] === '%' ? Math.min(100, Math.max(0, target)) : target;
  };
}

/** Tells in place 15 that it is too warm or too cold, unless the sensor is lost. */
export function updateAlarm(state: unknown[], isTooHigh: unknown) {
  const isTooLow = state[12] && Number(state[3]) <= Number(state[13]);
  if (state[15] !== 1) state[15] = isTooHigh ? 2 : isTooLow ? 3 : 0;
}

const { wechat: _notices, led: _light, ...baseSettings } = settings;

/** The first family and the level controllers: model and firmware stand where others have notice flag and light. */
export const createBaseThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, plainState.toSpliced(20, 2, 1101, 107), {
      model: 20,
      settings: baseSettings,
    });

/** The second family, with model and firmware behind the first one's array. Only it names its alarms. */
export const createThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...plainState, 1102, 107], { model: 24, settings, reportsAlarms: true });

/** The relay thermostat that has the second family's array; its screen would take an alarm for a lost sensor. */
export const createRelayThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device =>
    createOneRelayController(device, seed, [...plainState, 0, 0], { model: 24, settings });

function createOneRelayController(
  device: Device,
  seed: ThermostatSeed,
  state: unknown[],
  options: { model: number; settings: typeof settings; reportsAlarms?: true },
) {
  const updateRelay = createTwoPointControl(device, state);
  return createController(device, seed, {
    ...createInching(device, state),
    state,
    settings: options.settings,
    chip: { model: options.model },
    hasSchedule: true,
    updateOutputs() {
      if (options.reportsAlarms) updateAlarm(state, state[10] && Number(state[3]) >= Number(state[11]));
      return updateRelay();
    },
  });
}
