/** A simulated thermostat with one relay for heating and one for cooling. Only one of them is on at a time. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { chooseIdleTarget } from '../parts/state.mts';
import { createThermostatController, settings, type ThermostatSeed } from './controller.mts';
import { baseState, faults, getNumber, positions as commonPositions } from './positions.mts';
import { createSwitchingDelay, parseSwitchValue } from './switching.mts';

/** Here, `relay` contains the number of the relay that is on. */
const positions = { ...commonPositions, watts: 26, heatingRelay: 29, coolingRelay: 30 };

const [IDLE, HEATING, COOLING] = [0, 1, 2];
/** By the number of the relay that is on: towards which temperature the reading moves, relative to the set point. */
const targetDifferences = [4, 12, -12];

export const createHeatCoolThermostat =
  (seed: ThermostatSeed = {}): BehaviourFactory =>
  device => {
    const state: unknown[] = [...baseState, 1103, 107, 0, 0, 0, 0, 0];
    const applySwitchingDelay = createSwitchingDelay(device, state);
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
      if (isBlocked || (isAutomatic && isSetPointReached)) state[positions.relay] = IDLE;
      const canStart = isAutomatic && !isBlocked && !state[positions.relay];
      if (applySwitchingDelay(canStart && isOutsideHysteresis))
        state[positions.relay] = difference < 0 ? HEATING : COOLING;

      const relay = getNumber(state, 'relay');
      state[positions.watts] = relay ? 1450 : 3;
      state[positions.heatingRelay] = Number(relay === HEATING);
      state[positions.coolingRelay] = Number(relay === COOLING);

      if (canStart && !isOutsideHysteresis) return chooseIdleTarget(device, getNumber(state, 'reading'));
      return setPoint + targetDifferences[relay]!;
    };

    return createThermostatController(device, seed, {
      state,
      settings,
      updateOutputs,
      chip: { modelPosition: positions.model },
      commands: {
        hot_relay: createRelayHandler(HEATING),
        cold_relay: createRelayHandler(COOLING),
        // The switch in the device list turns the heating on, or turns off the relay that is on.
        relay: message => createRelayHandler(getNumber(state, 'relay') || HEATING)(message),
      },
    });
  };
