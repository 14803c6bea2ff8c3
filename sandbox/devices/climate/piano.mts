/** The heater and dehumidifier for a piano. */
import type { Family, Reaction } from '../device.mts';
import { drift, writes } from '../state.mts';

/**
 * Heater (places 2 to 7) and dehumidifier (8 to 14). Readings, limits and offsets are in tenths, though commands bring
 * them whole.
 */
export const pianoClimate = (): Family => device => {
  const state: unknown[] = ['A', 'C', 0, 218, 240, 0, 0, 2, 0, 562, 600, 500, 0, 0, 2, 0, 0];
  const at = (place: number) => Number(state[place]);
  const regulate = () => {
    if (state[0] === 'A') {
      if (at(3) <= at(4) - 10) state[2] = 1;
      if (at(3) >= at(4)) state[2] = 0;
      if (at(9) >= at(10)) state[8] = 1;
      if (at(9) <= at(11)) state[8] = 0;
    }
    if (state[15]) [state[2], state[8]] = [0, 0];
  };
  const status = () => {
    regulate();
    device.say('PROWT', { param: state, ERR: 0 });
  };
  const move = (place: number, target: number) =>
    (state[place] = Math.round(drift(device, at(place) / 10, target) * 10));
  device.live(state, () => {
    regulate();
    move(3, at(4) / 10 + (state[2] ? 2 : -4));
    move(9, state[8] ? 40 : 65);
  });

  /** One value for the heater and one for the dehumidifier; `param` says first which is meant. */
  const either =
    (...places: number[]): Reaction =>
    ({ param }) => {
      const [which, value] = Array.isArray(param) ? param.map(Number) : [];
      const place = places[which ?? -1];
      if (place !== undefined) state[place] = value;
      status();
    };
  const tenths =
    (place: number): Reaction =>
    ({ param }) => {
      const values = [param].flat().map(value => Math.round(Number(value) * 10));
      state.splice(place, values.length, ...values);
      status();
    };
  return {
    status,
    upgraded(err) {
      device.say('ClientProducerToServer', { method: 'update', param: err || 2 });
      status();
    },
    hears: {
      APPWT: {
        find: status,
        ...writes(state, { oprate: 0, stop: 15 }, status),
        relay: either(2, 8),
        poweron: either(7, 14),
        otp: tenths(4),
        'fix-t': tenths(5),
        shumi: tenths(10),
        unit({ param }) {
          if (param !== state[1])
            for (const place of [3, 4])
              state[place] = Math.round(param === 'F' ? at(place) * 1.8 + 320 : (at(place) - 320) / 1.8);
          state[1] = param;
          status();
        },
      },
    },
  };
};
