/** Controllers of temperature and humidity with numbers for their mode: single, with several channels, for cold stores. */
import type { Device, Family, Reaction } from './device.mts';
import { drift, writes } from './state.mts';

/**
 * Maps method names to positions in a channel's state array. `alaoff` and `stop` share place 18.
 * `multiChannel` also builds its message handlers from these keys, so a new key becomes a new
 * method there, too.
 */
const places = {
  relay: 0,
  oprate: 1,
  e_stop: 2,
  mode: 5,
  stemp: 6,
  btemp: 7,
  fix: 8,
  sw_dly: 9,
  delay: 10,
  sw_otp: 11,
  otp: 12,
  sw_ltp: 13,
  ltp: 14,
  beep: 16,
  lock: 17,
  alaoff: 18,
  stop: 18,
  poweron: 21,
  insh_sw: 22,
  insh_time: 23,
};

/** One regulated value. The array begins with relay, mode (0 automatic, 1 manual, 2 smart), power, reading, unit. */
function channel(device: Device, start: Record<number, unknown> = {}) {
  // The positions must match `places` and the numbers used in `settle`. `start` overrides single
  // positions, and the array is then changed only in place, because the handlers and reports hold
  // on to it.
  const state: unknown[] = [0, 0, 1, 21.6, 'C', 0, 20, 24, 0, 0, 5, 0, 60, 0, 2, 0, 1, 0, 0, 0, 0, 2, 0, 10];
  Object.assign(state, start);
  // Brings relay, alarm and the code in place 20 in line with the reading and settings, and
  // returns the value towards which the reading should move.
  const settle = () => {
    const [reading, first, second] = [3, 6, 7].map(place => Number(state[place])) as [number, number, number];
    const humidity = state[4] === '%';
    // 1 means the relay raises the reading, -1 that it lowers it. Multiplying by `way` lets the
    // same comparisons serve both directions.
    const way = Number(state[5]) ? -1 : 1;
    // Places 6 and 7 hold where it starts and stops, or the set value and how far the reading may leave it.
    const [on, off] = Number(state[19]) % 2 ? [first - second * way, first] : [first, second];
    // With the defaults, the relay switches on at 20 or below and off at 24 or above. At 21.6
    // neither line applies, so it keeps its state. If both apply, off wins because it comes
    // second.
    if (state[1] === 0 && (reading - on) * way <= 0) state[0] = 1;
    if (state[1] === 0 && (reading - off) * way >= 0) state[0] = 0;
    // An alarm code of 1 is left alone. Otherwise the code is worked out anew each time, so it
    // clears itself once the reading is back within the limits. The high limit is checked first.
    if (state[15] !== 1) {
      const high = state[11] && reading >= Number(state[12]);
      const low = state[13] && reading <= Number(state[14]);
      state[15] = high ? (humidity ? 4 : 2) : low ? (humidity ? 5 : 3) : 0;
    }
    // Comes after the regulation, so that missing power, or an alarm while place 18 is set, also
    // overrides manual mode.
    if (!state[2] || (state[18] && state[15])) state[0] = 0;
    // A sum of flags: 4 for humidity, 2 for lowering, 1 for the relay. A humidity channel that is
    // lowering with its relay on gives 7.
    state[20] = (humidity ? 4 : 0) + (way < 0 ? 2 : 0) + Number(state[0]);
    // The targets lie beyond the switching points, 36 and 14 with the defaults, so the reading can
    // cross them and the relay keeps cycling.
    return state[0] ? off + 12 * way : on - 6 * way;
  };
  settle();
  const live = () => {
    state[3] = drift(device, Number(state[3]), settle());
    // The first `settle` supplied the target for the old reading. This one adapts relay and alarm
    // to the new reading.
    settle();
  };
  return { state, settle, live };
}

export const controller =
  ({ state: start }: { state?: Record<number, unknown> } = {}): Family =>
  device => {
    const { state, settle, live } = channel(device, start);
    const status = () => {
      settle();
      device.say('PROWT', { method: 'tm_return', param: state, ERR: 0 });
    };
    device.live(state, live);
    return { status, hears: { APPWT: { find: status, ...writes(state, places, status) } } };
  };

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

    // These handlers answer with the report on all channels, those in `own` with one channel's
    // state. Both change the same arrays. Here channels count from 0, in the topics from 1:
    // `param` [0, 25] reaches the channel of `APPWT_1`.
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
    // Order matters in `APPWT`: the later `beep`, `lock` and `e_stop` replace the handlers of the
    // same name from `places`, so they act on the whole device.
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
            // The value is the power state: with 0, `settle` switches off each relay before the
            // report goes out.
            info[0] = Number(param);
            for (const state of states) state[2] = info[0];
            status();
          },
        },
      },
    };
  };

/** A cold store: power, run state (0 waits, 2 cools, 3 defrosts), its seconds, reading, and on as the table says. */
export const coldStore = (): Family => device => {
  const state: number[] = [
    1, 2, 0, -17.2, 0, 1, -16, -20, 4, 1, -12, 8, 20, 0, 0, 0, 0, 0, 1, 0, 0, 8, 20, 1104, 107, -19,
  ];
  const status = () => device.say('PROWT', { param: state, ERR: 0 });
  device.live(state, () => {
    const reading = state[3]!;
    // Between the two limits the run state stays as it is: starting at -17.2, the store cools on
    // down to -20, then waits until -16.
    if (!state[0] || reading <= state[7]!) state[1] = 0;
    else if (reading >= state[6]!) state[1] = 2;
    state[3] = drift(device, reading, state[1] === 2 ? reading - 1 : 8);
    state[25] = Math.round((state[3] - 1.8) * 10) / 10;
  });
  const table = {
    poweron: 0,
    c_mode: 5,
    c_start: 6,
    c_stop: 7,
    c_man_t: 8,
    d_mode: 9,
    d_start: 10,
    d_stop: 11,
    d_man_t: 12,
    c_fix: 16,
    d_fix: 17,
    def_sw: 18,
    cy_modify: 21,
  };
  return {
    status,
    chip: { state, model: 23, numbering: 'older' },
    hears: { APPWT: { find: status, ...writes(state, table, status) } },
  };
};
