/** The clocks and the heating pad. */
import type { Family, Reaction } from './device.mts';
import { drift, plain, writes } from './state.mts';

/**
 * The keys of `state` double as the command names under `TimeSet`, so a new key also adds a
 * command. Each of these commands replaces one value and replies with the whole state.
 */
export const timeClock = (): Family => device => {
  const state: Record<string, unknown> = {
    UTC: 8,
    Format: 24,
    SLEEP: 0,
    BL: 5,
    'A-BL': [1, 7, 0, 8, 22, 0, 1],
    LIMIT: 0,
  };
  const status = () => device.say('TimeReturn', state);
  const set = Object.keys(state).map(method => [
    method,
    ({ param }: Record<string, unknown>) => {
      // Arrays such as the one in `A-BL` are stored as they are, while other values go through
      // `plain` first.
      state[method] = Array.isArray(param) ? param : plain(param);
      status();
    },
  ]);
  return {
    status,
    hears: {
      TimeSet: { find: status, ...Object.fromEntries(set) },
      Alarm: { close: () => device.say('ReturnAlarm', { method: 'close', status: 1 }) },
    },
  };
};

/**
 * Keeps two arrays whose positions are the protocol, so their order must not change. Light
 * commands answer with the light report only, and `status` sends only the front.
 */
export const weatherClock = (): Family => device => {
  /** City in Chinese, time zone, temperature, humidity, unit, city in English. */
  const front: unknown[] = ['北京', 27, 23.5, 46, 0, 'Beijing'];
  /** On, unused, effect, hue, saturation, brightness. */
  const light: unknown[] = [1, 0, 0, 32, 60, 45];
  const tellFront = () => device.say('PROWT', { method: 'front', param: front });
  const tellLight = () => device.say('PROWT', { method: 'light', param: light });
  device.live(front, () => {
    front[2] = drift(device, Number(front[2]), 22 + 3 * device.random());
  });
  return {
    status: tellFront,
    // Here 0 is success.
    upgraded: err => device.say('returnupdate', { update: err }),
    hears: {
      APPWT: {
        front: tellFront,
        light: tellLight,
        ...writes(front, { utc: 1 }, tellFront),
        ...writes(light, { lightsw: 0, moonmode: 2, lightcolor: 3, lightlv: 5 }, tellLight),
        city({ param }) {
          // Takes the Chinese name and then the English one, and leaves the values between them
          // alone. Anything but an array is ignored, but the device still replies.
          if (Array.isArray(param)) [front[0], front[5]] = param as unknown[];
          tellFront();
        },
      },
    },
  };
};

/** `fault`: 1 to 9 for a sensor that is missing, 11 to 19 for a short circuit, 21 to 29 for one too hot. */
export const heatingPad =
  ({ fault = 0 } = {}): Family =>
  device => {
    /** Temperature, power, set temperature, sleep, lock, two unused, timer (1 starts, 2 stops), its hours and minutes. */
    const state = [31, 1, 42, 0, 0, 6, 0, 0, 0, 0, ...Array.from({ length: 10 }, () => 31), fault];
    // The end of the timer in ms since the epoch.
    let ends = 0;
    // Also completes an expired timer, so the pad switches when the status is next sent, not
    // through a callback of its own.
    const status = () => {
      // Rounding up keeps the timer alive until its last millisecond: one second left still counts
      // as 1 minute.
      const minutes = Math.ceil(Math.max(0, ends - Date.now()) / 60_000);
      // Must run before the next line clears the kind of timer, which decides whether the power
      // goes on (1) or off (2).
      if (state[7] && !minutes) state.splice(1, 1, state[7] === 1 ? 1 : 0);
      if (!minutes) state[7] = 0;
      // Changes the array in place, because `live` and `writes` hold the same array. 90 minutes
      // become 1 and 30.
      state.splice(8, 2, Math.floor(minutes / 60), minutes % 60);
      device.say('PROWT', { param: state, ERR: 0 });
    };
    const timer =
      (kind: number): Reaction =>
      ({ param }) => {
        // `param` is in hours, so 1.5 gives 5,400,000 ms. With 0, the kind becomes 0 too, which
        // cancels the timer without switching the power.
        ends = Date.now() + Number(param) * 3_600_000;
        state[7] = Number(param) ? kind : 0;
        status();
      };
    device.live(state, () => {
      const target = state[1] ? state[2]! : 22;
      // Each zone moves by one degree with a probability of 40%, and stays put at the target,
      // where the sign is 0. The zones therefore drift apart on the way.
      for (let zone = 10; zone < 20; zone++)
        if (device.random() < 0.4) state[zone]! += Math.sign(target - state[zone]!);
      // The displayed temperature is the rounded mean of the zones. The slice ends before position
      // 20, which holds the fault.
      state[0] = Math.round(state.slice(10, 20).reduce((sum, zone) => sum + zone) / 10);
    });
    return {
      status,
      hears: {
        APPWT: {
          find: status,
          ...writes(state, { switch: 1, s_temp: 2, sleep: 3, lock: 4 }, status),
          t_on: timer(1),
          t_off: timer(2),
        },
      },
    };
  };
