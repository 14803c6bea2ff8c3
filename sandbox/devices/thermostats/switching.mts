/** When a thermostat's relay really moves: after its switching delay, and back after an inching pulse. */
import { deadline } from '../parts/deadline.mts';
import type { Device, Reaction } from '../device.mts';
import { onOff, taken, upTo } from '../parts/ranges.mts';
import { plain } from '../parts/state.mts';

/** 1 for "open", 0 for "close". */
export const switchWord = (param: unknown) => taken(plain(param), onOff)?.[0];

/** Says whether an output that is wanted may start: while the delay is on, it has to be wanted for so long first. */
export function switchingDelay(device: Device, state: unknown[]) {
  const end = deadline(device, () => device.report());
  let since: number | undefined;
  return (wanted: boolean) => {
    since ??= device.world.now();
    const left = since + (state[19] ? Number(state[9]) * 1000 : 0) - device.world.now();
    if (wanted && left > 0) {
      end.set(left);
      return false;
    }
    end.clear();
    since = undefined;
    return wanted;
  };
}

/** The inching setting, and the relay command that obeys it. */
export function inching(device: Device, state: unknown[]) {
  let [on, seconds] = [0, 5];
  const tell = () => device.say('ClientProducerToServer', { method: 'rself', param: [on, seconds] });
  const wself: Reaction = ({ param }) => {
    [on, seconds] = taken(param, onOff, upTo(3599)) ?? [on, seconds];
    if (!on) pulse.clear();
    tell();
  };
  const pulse = deadline(device, () => {
    if (state[1] === 'A' || !state[0]) return;
    state[0] = 0;
    device.report();
  });
  const relay: Reaction = ({ param }) => {
    state[0] = switchWord(param) ?? state[0];
    if (state[0] && on) pulse.set(seconds * 1000);
  };
  return { hears: { ServerProducerToClient: { rself: tell, wself } }, commands: { relay } };
}
