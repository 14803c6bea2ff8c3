/** The thermostat with a relay for heating and one for cooling, of which only one works at a time. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { idleTarget } from '../parts/state.mts';
import { createController, plainState, settings, type ThermostatSeed } from './controller.mts';
import { createSwitchingDelay, parseSwitchValue } from './switching.mts';

const [RESTS, HEATS, COOLS] = [0, 1, 2];

/** Behind the usual array: model, firmware, watts, two unused, the heating relay, the cooling relay. */
export const heatCoolThermostat =
  (start: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...plainState, 1103, 107, 0, 0, 0, 0, 0];
    const mayStart = createSwitchingDelay(device, state);
    const createRelayHandler =
      (relayState: number): CommandHandler =>
      ({ param }) => {
        if (parseSwitchValue(param) === 1) state[0] = relayState;
        if (parseSwitchValue(param) === 0 && state[0] === relayState) state[0] = RESTS;
      };

    const updateOutputs = () => {
      const difference = Number(state[3]) - Number(state[6]);
      const automatic = state[1] === 'A';
      const isBlocked = state[18] || (automatic && state[15] === 1);
      if (isBlocked || (automatic && (state[0] === HEATS ? difference >= 0 : difference <= 0))) state[0] = RESTS;
      const isOff = difference !== 0 && Math.abs(difference) >= Number(state[7]);
      if (mayStart(automatic && !isBlocked && !state[0] && isOff)) state[0] = difference < 0 ? HEATS : COOLS;
      state[26] = state[0] ? 1450 : 3;
      [state[29], state[30]] = [Number(state[0] === HEATS), Number(state[0] === COOLS)];
      if (automatic && !isBlocked && !state[0] && !isOff) return idleTarget(device, Number(state[3]));
      return Number(state[6]) + [4, 12, -12][Number(state[0])]!;
    };

    return createController(device, start, {
      state,
      settings,
      updateOutputs,
      chip: { model: 24 },
      commands: {
        hot_relay: createRelayHandler(HEATS),
        cold_relay: createRelayHandler(COOLS),
        // The one switch of the list's tile: it turns the heating on, and whatever works off.
        relay: message => createRelayHandler(Number(state[0]) || HEATS)(message),
      },
    });
  };
