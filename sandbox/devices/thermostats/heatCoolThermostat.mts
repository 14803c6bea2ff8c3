/**
 * A simulated thermostat with one relay for heating and one relay for cooling. The two relays are never on at the same
 * time.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { chooseSteadyTarget } from '../parts/state.mts';
import { createThermostatController, settings, type ThermostatSeed } from './controller.mts';
import { baseState, faults, getNumber, positions as commonPositions } from './positions.mts';
import { createSwitchingDelay, parseSwitchValue } from './switching.mts';

/**
 * Positions in the status array. The value at `relay` is the number of the relay that is on: 1 for heating, 2 for
 * cooling, and 0 if both are off.
 */
const positions = { ...commonPositions, watts: 26, heatingRelay: 29, coolingRelay: 30 };

const [IDLE, HEATING, COOLING] = [0, 1, 2];
/**
 * The simulated reading moves towards the set point plus one of these differences. The first difference applies while
 * both relays are off, the second during heating, and the third during cooling.
 */
const targetDifferences = [4, 12, -12];

export const createHeatCoolThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState, 1103, 107, 0, 0, 0, 0, 0];
    const applySwitchingDelay = createSwitchingDelay(device, state);
    /** Creates the handler that switches the relay for `HEATING` or `COOLING`. */
    const createRelayHandler =
      (relay: number): CommandHandler =>
      ({ param }) => {
        const isOn = parseSwitchValue(param);
        if (isOn === 1) state[positions.relay] = relay;
        if (isOn === 0 && state[positions.relay] === relay) state[positions.relay] = IDLE;
      };

    const updateOutputs = () => {
      const setPoint = getNumber(state, 'firstThreshold');
      const difference = getNumber(state, 'reading') - setPoint;
      const isSetPointReached = state[positions.relay] === HEATING ? difference >= 0 : difference <= 0;
      const isOutsideHysteresis = difference !== 0 && Math.abs(difference) >= getNumber(state, 'secondThreshold');
      const isAutomatic = state[positions.mode] === 'A';
      const isSensorLost = state[positions.fault] === faults.sensorLost;

      const isBlocked = state[positions.emergencyStop] || (isAutomatic && isSensorLost);
      const mustStop = isBlocked || (isAutomatic && isSetPointReached);
      if (mustStop) state[positions.relay] = IDLE;
      const canStart = isAutomatic && !isBlocked && !state[positions.relay];
      const startsNow = applySwitchingDelay(canStart && isOutsideHysteresis);
      if (startsNow) state[positions.relay] = difference < 0 ? HEATING : COOLING;

      const relay = getNumber(state, 'relay');
      state[positions.watts] = relay ? 1450 : 3;
      state[positions.heatingRelay] = Number(relay === HEATING);
      state[positions.coolingRelay] = Number(relay === COOLING);

      if (canStart && !isOutsideHysteresis) return chooseSteadyTarget(device, getNumber(state, 'reading'));
      return setPoint + targetDifferences[relay]!;
    };

    return createThermostatController(device, seed, {
      state,
      settings,
      updateOutputs,
      controllerFirmware: { modelPosition: positions.model },
      commands: {
        hot_relay: createRelayHandler(HEATING),
        cold_relay: createRelayHandler(COOLING),
        // The device list has only one switch for both relays. Switching it on starts heating. Switching it off turns
        // off the relay that is on.
        relay: message => createRelayHandler(getNumber(state, 'relay') || HEATING)(message),
      },
    });
  };
