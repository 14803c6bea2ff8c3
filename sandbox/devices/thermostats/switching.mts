/** The switching delay and the inching of a thermostat's relay. */
import { createCountdown } from '../parts/countdown.mts';
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, integerUpTo } from '../parts/ranges.mts';
import { toStateValue } from '../parts/state.mts';

/** Returns 1 for "open", and 0 for "close". Also accepts these numbers. */
export const parseSwitchValue = (param: unknown) => parseNumbers(toStateValue(param), onOff)?.[0];

/**
 * Returns a function that takes whether the output should start, and returns whether it may start now. With a switching
 * delay, the output may start after it was requested for the whole delay.
 */
export function createSwitchingDelay(device: Device, state: unknown[]) {
  const delayTimer = createCountdown(device, () => device.reportStatus());
  let requestedSince: number | undefined;
  return (isRequested: boolean) => {
    requestedSince ??= device.environment.now();
    const msLeft = requestedSince + (state[19] ? Number(state[9]) * 1000 : 0) - device.environment.now();
    if (isRequested && msLeft > 0) {
      delayTimer.start(msLeft);
      return false;
    }
    delayTimer.stop();
    requestedSince = undefined;
    return isRequested;
  };
}

/** Handles the inching settings, and the relay command, which turns the relay off again after the inching time. */
export function createInchingHandlers(device: Device, state: unknown[]) {
  let [isOn, seconds] = [0, 5];
  const reportInching = () => device.sendReport('ClientProducerToServer', { method: 'rself', param: [isOn, seconds] });
  const handleInchingSetting: CommandHandler = ({ param }) => {
    [isOn, seconds] = parseNumbers(param, onOff, integerUpTo(3599)) ?? [isOn, seconds];
    if (!isOn) pulseTimer.stop();
    reportInching();
  };
  const pulseTimer = createCountdown(device, () => {
    if (state[1] === 'A' || !state[0]) return;
    state[0] = 0;
    device.reportStatus();
  });
  const handleRelayCommand: CommandHandler = ({ param }) => {
    state[0] = parseSwitchValue(param) ?? state[0];
    if (state[0] && isOn) pulseTimer.start(seconds * 1000);
  };
  return {
    handlers: { ServerProducerToClient: { rself: reportInching, wself: handleInchingSetting } },
    commands: { relay: handleRelayCommand },
  };
}
