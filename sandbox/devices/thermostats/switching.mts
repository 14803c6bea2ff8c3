/** When a thermostat's relay really moves: after its switching delay, and back after an inching pulse. */
import { deadline } from '../parts/deadline.mts';
import type { Device, CommandHandler } from '../device.mts';
import { onOff, parseNumbers, upTo } from '../parts/ranges.mts';
import { toStateValue } from '../parts/state.mts';

/** 1 for "open", 0 for "close". */
export const parseSwitchValue = (param: unknown) => parseNumbers(toStateValue(param), onOff)?.[0];

/** Says whether an output that is wanted may start: while the delay is on, it has to be wanted for so long first. */
export function createSwitchingDelay(device: Device, state: unknown[]) {
  const delayTimer = deadline(device, () => device.reportState());
  let wantedSince: number | undefined;
  return (isWanted: boolean) => {
    wantedSince ??= device.environment.now();
    const left = wantedSince + (state[19] ? Number(state[9]) * 1000 : 0) - device.environment.now();
    if (isWanted && left > 0) {
      delayTimer.set(left);
      return false;
    }
    delayTimer.clear();
    wantedSince = undefined;
    return isWanted;
  };
}

/** The inching setting, and the relay command that obeys it. */
export function createInching(device: Device, state: unknown[]) {
  let [isOn, seconds] = [0, 5];
  const reportInching = () => device.sendReport('ClientProducerToServer', { method: 'rself', param: [isOn, seconds] });
  const handleSetting: CommandHandler = ({ param }) => {
    [isOn, seconds] = parseNumbers(param, onOff, upTo(3599)) ?? [isOn, seconds];
    if (!isOn) pulseTimer.clear();
    reportInching();
  };
  const pulseTimer = deadline(device, () => {
    if (state[1] === 'A' || !state[0]) return;
    state[0] = 0;
    device.reportState();
  });
  const handleRelay: CommandHandler = ({ param }) => {
    state[0] = parseSwitchValue(param) ?? state[0];
    if (state[0] && isOn) pulseTimer.set(seconds * 1000);
  };
  return {
    handlers: { ServerProducerToClient: { rself: reportInching, wself: handleSetting } },
    commands: { relay: handleRelay },
  };
}
