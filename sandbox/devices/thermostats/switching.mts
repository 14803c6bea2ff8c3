/** The switching delay and the inching of a thermostat's relay. */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { parseCommandValue } from '../parts/state.mts';
import { getNumber, positions } from './positions.mts';

/** Returns 1 for "open" or 1, and 0 for "close" or 0. Returns `undefined` for any other value. */
export const parseSwitchValue = (param: unknown) => parseNumbers(parseCommandValue(param), onOff)?.[0];

/**
 * Returns a function that applies the thermostat's switching delay. Call the function at each update, and pass whether
 * the output should switch on. The function returns `true` when the output should have been on for the whole delay,
 * without interruption.
 */
export function createSwitchingDelay(device: Device, state: unknown[]) {
  const delayTimer = createCountdown(device, () => device.reportStatus());
  let requestedSince: number | undefined;
  return (shouldStart: boolean) => {
    if (shouldStart) {
      const now = device.environment.now();
      requestedSince ??= now;
      const delay = state[positions.switchingDelayEnabled] ? getNumber(state, 'switchingDelay') * 1000 : 0;
      const msLeft = requestedSince + delay - now;
      if (msLeft > 0) {
        delayTimer.start(msLeft);
        return false;
      }
    }
    delayTimer.stop();
    requestedSince = undefined;
    return shouldStart;
  };
}

/**
 * Creates the handlers for the inching settings and for the relay command. If inching is enabled, the relay switches
 * off automatically some seconds after the user has switched it on.
 */
export function createInchingHandlers(device: Device, state: unknown[]) {
  let inchingEnabled = 0;
  let inchingSeconds = 5;
  const reportInching = () =>
    device.sendReport('ClientProducerToServer', { method: 'rself', param: [inchingEnabled, inchingSeconds] });
  const setInchingAndReport: CommandHandler = ({ param }) => {
    const values = parseNumbers(param, onOff, integerUpTo(3599));
    if (values) [inchingEnabled, inchingSeconds] = values;
    if (!inchingEnabled) releaseTimer.stop();
    reportInching();
  };
  const releaseTimer = createCountdown(device, () => {
    // In automatic mode, only the reading decides when the relay switches off.
    if (state[positions.mode] === 'A' || !state[positions.relay]) return;
    state[positions.relay] = 0;
    device.reportStatus();
  });
  const switchRelay: CommandHandler = ({ param }) => {
    state[positions.relay] = parseSwitchValue(param) ?? state[positions.relay];
    if (state[positions.relay] && inchingEnabled) releaseTimer.start(inchingSeconds * 1000);
  };
  return {
    handlers: { ServerProducerToClient: { rself: reportInching, wself: setInchingAndReport } },
    commands: { relay: switchRelay },
  };
}
