/** A simulated relay thermostat that is set only on its own panel. It counts its time in operation and in alarm. */
import type { BehaviourFactory } from '../device.mts';
import { chooseIdleTarget } from '../parts/state.mts';
import { createThermostatController, baseState, settings, type ThermostatSeed } from './controller.mts';
import { createInchingHandlers } from './switching.mts';

/** The alarm starts when the reading is this many degrees above the set point. */
const ALARM_DIFFERENCE = 8;

/**
 * Some positions of the status array differ from other thermostats. 1: unused; 5: seconds in alarm; 7: allowed
 * fluctuation; 8: its period in minutes; 11 and 33: firmware version; 12: model; 14: seconds in operation; 21: 1 if
 * position 33 is used.
 */
export const createPanelThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState, ...Array.from({ length: 10 }, () => 0)];
    Object.assign(state, { 1: 0, 5: 540, 7: 1.5, 8: 30, 14: 18_420, 21: 1 });
    const chip = [1106, 107];
    let timesCountedUntil = device.environment.now();

    const updateOutputs = () => {
      const seconds = Math.floor((device.environment.now() - timesCountedUntil) / 1000);
      timesCountedUntil += seconds * 1000;
      for (const position of state[15] === 2 ? [5, 14] : [14]) state[position] = Number(state[position]) + seconds;
      [state[12], state[11], state[33]] = [chip[0], chip[1], chip[1]];

      const difference = Number(state[3]) - Number(state[6]);
      if (state[15] !== 1) state[15] = difference >= ALARM_DIFFERENCE ? 2 : 0;
      if (state[15] || state[18] || difference >= Number(state[7])) state[0] = 0;
      else if (difference <= -Number(state[7])) state[0] = 1;
      const isHolding = !state[0] && !state[15] && !state[18] && Math.abs(difference) < Number(state[7]);
      return isHolding ? chooseIdleTarget(device, Number(state[3])) : Number(state[6]) + (state[0] ? 6 : -6);
    };

    return createThermostatController(device, seed, {
      ...createInchingHandlers(device, state),
      state,
      settings: { wechat: settings['wechat']!, stop: settings['stop']! },
      updateOutputs,
      hasSchedule: true,
      chip: { state: chip, modelPosition: 0 },
    });
  };
