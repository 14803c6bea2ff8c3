/** The controller with several regulated channels. */
import type { Family, Reaction } from '../device.mts';
import { writes } from '../state.mts';
import { channel, places } from './channel.mts';

/** Every channel is also a controller of its own, under the address of the device and its number. */
export const multiChannel =
  (...starts: Record<number, unknown>[]): Family =>
  device => {
    const channels = starts.map(start => channel(device, start));
    const states = channels.map(({ state }) => state);
    /** Power, buzzer, key lock. */
    const info: unknown[] = [1, 0, 0];
    const programs = {
      lop: [
        [
          [0, 0],
          [0, 0],
        ],
        [],
      ],
      ai: [
        [
          [0, 0],
          [0, 0],
          [0, 0],
        ],
        [],
      ],
    };
    const status = () => {
      channels.forEach(({ settle }) => settle());
      const param = states.map(s => [
        ...[3, 4, 0, 1, 6, 7, 5, 2, 15].map(place => s[place]),
        0,
        ...[19, 20].map(place => s[place]),
        0,
        ...[9, 10, 21, 22, 23].map(place => s[place]),
        programs,
      ]);
      device.say('PROWT', { method: 'front', info, param, ERR: 0 });
    };
    device.live(states, () => channels.forEach(({ live }) => live()));

    const sets = states.map(state => writes(state, places, status));
    const own = Object.fromEntries(
      channels.map(({ state, settle }, i) => {
        const tell = () => {
          settle();
          device.say(`PROWT_${i + 1}`, { method: 'tm_return', param: state, ERR: 0 });
        };
        return [`APPWT_${i + 1}`, { find: tell, ...writes(state, places, tell) }];
      }),
    );
    return {
      status,
      hears: {
        ...own,
        APPWT: {
          // The channel's number comes first in `param`.
          ...Object.fromEntries(
            Object.keys(places).map((method): [string, Reaction] => [
              method,
              ({ param }) => Array.isArray(param) && sets[Number(param[0])]?.[method]?.({ param: param[1] as unknown }),
            ]),
          ),
          find: status,
          front: status,
          ...writes(info, { beep: 1, lock: 2 }, status),
          e_stop({ param }) {
            info[0] = Number(param);
            for (const state of states) state[2] = info[0];
            status();
          },
        },
      },
    };
  };
