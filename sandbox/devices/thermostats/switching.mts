/** When a thermostat's relay really moves: after its switching delay, and back after an inching pulse. */
import type { Device, Reaction } from '../device.mts';
import { plain } from '../state.mts';
import { flag, whole } from './controller.mts';

/** Says whether an output that is wanted may start: while the delay is on, it has to be wanted for so long first. */
export function switchingDelay(device: Device, state: unknown[]) {
  let since: number | undefined;
  let callOff = () => {};
  return (wanted: boolean) => {
    callOff();
    since = wanted ? (since ?? device.world.now()) : undefined;
    if (since === undefined) return false;
    const due = since + (state[19] ? Number(state[9]) * 1000 : 0);
    if (due > device.world.now()) {
      callOff = device.world.at(due, () => device.report());
      return false;
    }
    since = undefined;
    return true;
  };
}

/** The inching setting, and the relay command that obeys it. */
export function inching(device: Device, state: unknown[]) {
  /** On, and the seconds of a pulse. */
  let setting = [0, 5];
  let callOff = () => {};
  const tell = () => device.say('ClientProducerToServer', { method: 'rself', param: setting });
  const hears: Record<string, Record<string, Reaction>> = {
    ServerProducerToClient: {
      rself: tell,
      wself({ param }) {
        const [mode, seconds] = Array.isArray(param) ? param.map(plain) : [];
        if (flag(mode) && whole(0, 3599)(seconds)) setting = [Number(mode), Number(seconds)];
        tell();
      },
    },
  };
  const release = () => {
    if (state[1] === 'A' || !state[0]) return;
    state[0] = 0;
    device.report();
  };
  const relay: Reaction = ({ param }) => {
    if (!flag(plain(param))) return;
    state[0] = plain(param);
    callOff();
    if (state[0] && setting[0]) callOff = device.world.at(device.world.now() + setting[1]! * 1000, release);
  };
  return { hears, commands: { relay } };
}
