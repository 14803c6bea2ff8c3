/** The relay thermostat that is set at its own panel only, and counts how long it has run and been in alarm. */
import type { BehaviourFactory } from '../device.mts';
import { idleTarget } from '../parts/state.mts';
import { createController, plainState, settings, type ThermostatSeed } from './controller.mts';
import { createInching } from './switching.mts';

/** So far above its set value it raises the alarm. */
const TOO_HIGH = 8;

/**
 * No letter for its mode. Place 5: seconds in alarm; 7: how far the reading may swing; 8: its period in minutes;
 * 11 and 33: firmware; 12: model; 14: seconds since it was switched on; 21: that 33 is filled.
 */
export const createPanelThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...plainState, ...Array.from({ length: 10 }, () => 0)];
    Object.assign(state, { 1: 0, 5: 540, 7: 1.5, 8: 30, 14: 18_420, 21: 1 });
    const chip = [1106, 107];
    let countedUntil = device.environment.now();

    const updateOutputs = () => {
      const seconds = Math.floor((device.environment.now() - countedUntil) / 1000);
      countedUntil += seconds * 1000;
      for (const position of state[15] === 2 ? [5, 14] : [14]) state[position] = Number(state[position]) + seconds;
      [state[12], state[11], state[33]] = [chip[0], chip[1], chip[1]];

      const difference = Number(state[3]) - Number(state[6]);
      if (state[15] !== 1) state[15] = difference >= TOO_HIGH ? 2 : 0;
      if (state[15] || state[18] || difference >= Number(state[7])) state[0] = 0;
      else if (difference <= -Number(state[7])) state[0] = 1;
      const isHolding = !state[0] && !state[15] && !state[18] && Math.abs(difference) < Number(state[7]);
      return isHolding ? idleTarget(device, Number(state[3])) : Number(state[6]) + (state[0] ? 6 : -6);
    };

    return createController(device, seed, {
      ...createInching(device, state),
      state,
      settings: { wechat: settings['wechat']!, stop: settings['stop']! },
      updateOutputs,
      hasSchedule: true,
      chip: { state: chip, model: 0 },
    });
  };
