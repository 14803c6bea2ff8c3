/** Single relays, offline controllers and the sticks that switch a PC on. */
import type { DeviceWorld } from '../types.mts';
import type { Device, Family, Hears, Reaction } from './device.mts';
import { deadline } from './parts/deadline.mts';
import { writes } from './parts/state.mts';

/** A deadline that every call sets anew; 0 only calls it off. */
function countdown(device: Device, then: () => void) {
  const end = deadline(device, then);
  return (ms: number) => (ms ? end.set(ms) : end.clear());
}

/** Two numbers, which may come as texts. */
const pair = (param: unknown): [number, number] =>
  Array.isArray(param) ? [Number(param[0]) || 0, Number(param[1]) || 0] : [0, 0];

/** The PWM output that one relay product has beside its switch. */
function pwmOutput(device: Device): Hears {
  const state = { switch: 1, duty: 40 };
  const tell = () => device.say('returnpwmduty', state);
  const set =
    (name: keyof typeof state): Reaction =>
    heard => {
      state[name] = Number(heard[name]) || 0;
      tell();
    };
  return { readpwmduty: tell, setpwmduty: set('duty'), setpwmswitch: set('switch') };
}

/** `retained`: the broker keeps its last switch report. */
export const relay =
  ({ on = false, pwm = false, retained = false } = {}): Family =>
  device => {
    const state = { on, atPowerUp: 2, inching: 0, seconds: 5 };
    const hold = countdown(device, () => turn(false));
    const status = () => device.say('returnnowstatus', { switch: state.on ? 'open' : 'close' }, retained);
    const turn = (to: boolean) => {
      state.on = to;
      status();
      hold(to && state.inching ? state.seconds * 1000 : 0);
    };
    const power = () => device.say('returnsdstatus', { state: state.atPowerUp });
    const selfLock = () => device.say('returnselflock', { param: [state.inching, state.seconds] });
    device.switching.watch({ isOn: () => state.on });
    if (retained) status();
    return {
      status,
      hears: {
        findnowstatus: status,
        ServerProducerToClient: { operate: heard => turn(heard['switch'] === 'open') },
        findsdstatus: power,
        updatesdstatus: heard => {
          state.atPowerUp = Number(heard['state']) || 0;
          power();
        },
        setselflock: {
          get: selfLock,
          update: ({ param }) => {
            [state.inching, state.seconds] = pair(param);
            selfLock();
          },
        },
        ...(pwm && pwmOutput(device)),
      },
    };
  };

export const offlineController =
  ({ on = false, pwm = false } = {}): Family =>
  device => {
    /** Relay, state at power-up, notice, inching, its seconds, two unused, LED (0 = lit). */
    const state = [Number(on), 2, 1, 0, 5, 0, 0, 0];
    const hold = countdown(device, () => turn(false));
    const status = () => device.say('ClientProducerToServer', { param: state });
    const turn = (to: boolean) => {
      state[0] = Number(to);
      status();
      hold(to && state[3] ? state[4]! * 1000 : 0);
    };
    device.switching.watch({ isOn: () => state[0] });
    return {
      status,
      hears: {
        ServerProducerToClient: {
          find: status,
          operate: heard => turn(heard['switch'] === 'open'),
          ...writes(state, { poweron: 1, wechat: 2, wself: 3, led: 7 }, status),
        },
        ...(pwm && pwmOutput(device)),
      },
    };
  };

export const pcStick = (): Family => device => {
  /** PC (0 off, 1 on, 2 starts, 3 shuts down, 4 forced off, 5 restarts), boot, notice, key lock, auto-off, minutes. */
  const state = [0, 0, 1, 0, 0, 30];
  let ahead: number[] = [];
  const step = countdown(device, () => walk(...ahead));
  const autoOff = countdown(device, () => walk(3, 0));
  const status = () => device.say('ClientProducerToServer', { param: state });
  /** Goes to the first state, and 3 s later to the next. */
  const walk = (...way: number[]) => {
    [state[0] = 0, ...ahead] = way;
    // The log has the same numbers for what the PC is told to do.
    if (state[0] >= 2) device.switching.note(state[0]);
    status();
    step(ahead.length ? 3000 : 0);
    autoOff(state[0] === 1 && state[4] ? state[5]! * 60_000 : 0);
  };
  /** A command that only makes sense while the PC is in the given state; otherwise the stick says how things are. */
  const when =
    (from: number, ...way: number[]) =>
    () =>
      state[0] === from ? walk(...way) : status();
  return {
    status,
    hears: {
      ServerProducerToClient: {
        find: status,
        poweron: when(0, 2, 1),
        softoff: when(1, 3, 0),
        restart: when(1, 5, 1),
        forceoff: () => (state[0] ? walk(4, 0) : status()),
        ...writes(state, { boot: 1, wechat: 2, manual: 3 }, status),
        // The time counts from here when the PC is on.
        ...writes(state, { wself: 4 }, () => (state[0] === 1 ? walk(1) : status())),
      },
    },
  };
};

/** Relays that switch once a second, evenly spread, so that they report `count` times a second together. */
export function restless(count: number, world: DeviceWorld): Family {
  const switches: (() => void)[] = [];
  const started = Date.now();
  let done = 0;
  if (count)
    world.every(20, () => {
      const due = Math.floor(((Date.now() - started) * count) / 1000);
      for (done = Math.max(done, due - count); done < due; done++) switches[done % count]?.();
    });
  return device => {
    let on = false;
    const status = () => device.say('returnnowstatus', { switch: on ? 'open' : 'close' });
    const turn = (to: boolean) => {
      on = to;
      status();
    };
    switches.push(() => turn(!on));
    const operate: Reaction = heard => turn(heard['switch'] === 'open');
    return { status, hears: { findnowstatus: status, ServerProducerToClient: { operate } } };
  };
}
