/** The switching delay and the inching of a thermostat's relay. */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { toStateValue } from '../parts/state.mts';
import { getNumber, positions } from './positions.mts';

/** Returns 1 for "open", and 0 for "close". Also accepts these numbers. */
export const parseSwitchValue = (param: unknown) => parseNumbers(toStateValue(param), onOff)?.[0];

/**
 * Returns a function that takes whether the output should start, and returns whether it may start now. With a switching
 * delay, the output may start after it was requested for the whole delay.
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

/** Handles the inching settings, and the relay command, which turns the relay off again after the inching time. */
export function createInchingHandlers(device: Device, state: unknown[]) {
  let inchingEnabled = 0;
  let inchingSeconds = 5;
  const reportInching = () =>
    device.sendReport('ClientProducerToServer', { method: 'rself', param: [inchingEnabled, inchingSeconds] });
  const handleInchingSetting: CommandHandler = ({ param }) => {
    const values = parseNumbers(param, onOff, integerUpTo(3599));
    if (values) [inchingEnabled, inchingSeconds] = values;
    if (!inchingEnabled) releaseTimer.stop();
    reportInching();
  };
  const releaseTimer = createCountdown(device, () => {
    if (state[positions.mode] === 'A' || !state[positions.relay]) return;
    state[positions.relay] = 0;
    device.reportStatus();
  });
  const handleRelayCommand: CommandHandler = ({ param }) => {
    state[positions.relay] = parseSwitchValue(param) ?? state[positions.relay];
    if (state[positions.relay] && inchingEnabled) releaseTimer.start(inchingSeconds * 1000);
  };
  return {
    handlers: { ServerProducerToClient: { rself: reportInching, wself: handleInchingSetting } },
    commands: { relay: handleRelayCommand },
  };
}
