/** A simulated thermostat with one relay for heating and one for cooling. Only one of them is on at a time. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { chooseIdleTarget } from '../parts/state.mts';
import { createThermostatController, baseState, settings, type ThermostatSeed } from './controller.mts';
import { createSwitchingDelay, parseSwitchValue } from './switching.mts';

const [IDLE, HEATING, COOLING] = [0, 1, 2];

/**
 * The status array continues with: model, firmware version, power in watts, two unused values, heating relay, cooling
 * relay.
 */
export const createHeatCoolThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState, 1103, 107, 0, 0, 0, 0, 0];
    const applySwitchingDelay = createSwitchingDelay(device, state);
    const createRelayHandler =
      (relayState: number): CommandHandler =>
      ({ param }) => {
        if (parseSwitchValue(param) === 1) state[0] = relayState;
        if (parseSwitchValue(param) === 0 && state[0] === relayState) state[0] = IDLE;
      };

    const updateOutputs = () => {
      const difference = Number(state[3]) - Number(state[6]);
      const isAutomatic = state[1] === 'A';
      const isBlocked = state[18] || (isAutomatic && state[15] === 1);
      if (isBlocked || (isAutomatic && (state[0] === HEATING ? difference >= 0 : difference <= 0))) state[0] = IDLE;
      const isOutsideHysteresis = difference !== 0 && Math.abs(difference) >= Number(state[7]);
      if (applySwitchingDelay(isAutomatic && !isBlocked && !state[0] && isOutsideHysteresis))
        state[0] = difference < 0 ? HEATING : COOLING;
      state[26] = state[0] ? 1450 : 3;
      [state[29], state[30]] = [Number(state[0] === HEATING), Number(state[0] === COOLING)];
      if (isAutomatic && !isBlocked && !state[0] && !isOutsideHysteresis)
        return chooseIdleTarget(device, Number(state[3]));
      return Number(state[6]) + [4, 12, -12][Number(state[0])]!;
    };

    return createThermostatController(device, seed, {
      state,
      settings,
      updateOutputs,
      chip: { modelPosition: 24 },
      commands: {
        hot_relay: createRelayHandler(HEATING),
        cold_relay: createRelayHandler(COOLING),
        // The switch in the device list turns the heating on, or turns off the relay that is on.
        relay: message => createRelayHandler(Number(state[0]) || HEATING)(message),
      },
    });
  };
