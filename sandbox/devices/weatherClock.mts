/** The clock that also shows the weather, and has a lamp. */
import type { Family } from './device.mts';
import { drift, writes } from './state.mts';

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
          if (Array.isArray(param)) [front[0], front[5]] = param as unknown[];
          tellFront();
        },
      },
    },
  };
};
