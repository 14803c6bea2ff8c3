/** The heater and dehumidifier for a piano. It reports readings, limits and offsets in tenths, and is sent whole units. */
import type { Family, Reaction } from '../device.mts';
import { between, checkedWrites, onOff, taken, upTo, type Range } from '../parts/ranges.mts';
import { drift } from '../parts/state.mts';

/** The places of the status array. */
const [MODE, UNIT, STOPPED, NO_SENSOR] = [0, 1, 15, 16];
const heater = { relay: 2, reading: 3, stop: 4, offset: 5, alarm: 6, powerOn: 7 };
const dryer = { relay: 8, reading: 9, start: 10, stop: 11, offset: 12, alarm: 13, powerOn: 14 };

export const pianoClimate = (): Family => device => {
  const state: unknown[] = ['A', 'C', 0, 218, 240, 0, 0, 2, 0, 562, 600, 500, 0, 0, 2, 0, 0];
  const n = (place: number) => Number(state[place]);

  /** These hold in both modes: what was switched on by hand stops there too. */
  const stopAtLimits = () => {
    if (n(heater.reading) >= n(heater.stop)) state[heater.relay] = 0;
    if (n(dryer.reading) <= n(dryer.stop)) state[dryer.relay] = 0;
  };
  const regulate = () => {
    if (state[MODE] === 'A') {
      if (n(heater.reading) <= n(heater.stop) - 10) state[heater.relay] = 1;
      if (n(dryer.reading) >= n(dryer.start)) state[dryer.relay] = 1;
      stopAtLimits();
    }
    for (const { relay, alarm } of [heater, dryer]) if (n(STOPPED) || n(NO_SENSOR) || n(alarm)) state[relay] = 0;
  };
  const status = () => {
    regulate();
    device.say('PROWT', { param: state, ERR: 0 });
  };

  const move = (place: number, target: number) =>
    (state[place] = Math.round(drift(device, n(place) / 10, target) * 10));
  // Each report overwrites what is being typed on its screen.
  device.live(
    state,
    () => {
      if (n(NO_SENSOR)) return;
      move(heater.reading, n(heater.stop) / 10 + (n(heater.relay) ? 2 : -4));
      move(dryer.reading, n(dryer.relay) ? 30 : 65);
      stopAtLimits();
    },
    31_000,
  );

  /** `param` says first which is meant: 0 the heater, 1 the dehumidifier. */
  const either =
    (what: 'relay' | 'powerOn', range: Range): Reaction =>
    ({ param }) => {
      const choice = taken(param, onOff, range);
      if (choice) state[(choice[0] ? dryer : heater)[what]] = choice[1];
      status();
    };
  const tenths = (param: unknown, ...ranges: Range[]) => taken(param, ...ranges)?.map(v => Math.round(v * 10)) ?? [];
  const limits =
    (place: number, ...ranges: Range[]): Reaction =>
    ({ param }) => {
      const values = tenths(param, ...ranges);
      state.splice(place, values.length, ...values);
      status();
    };
  const calibrate =
    ({ reading, offset }: typeof heater): Reaction =>
    ({ param }) => {
      const [by = n(offset)] = tenths(param, between(-99.9, 99.9));
      state[reading] = n(reading) + by - n(offset);
      state[offset] = by;
      status();
    };
  const happens = (place: number, as: (value: never) => number) => (value: never) => {
    state[place] = as(value);
    status();
  };
  const measured = (reading: number) => Math.round(reading * 10);

  return {
    status,
    upgraded(err) {
      device.say('ClientProducerToServer', { method: 'update', param: err || 2 });
      status();
    },
    hears: {
      APPWT: {
        find: status,
        ...checkedWrites(state, { stop: [STOPPED, onOff] }, status),
        oprate({ param }) {
          if (param === 'A' || param === 'M') state[MODE] = param;
          status();
        },
        relay: either('relay', onOff),
        poweron: either('powerOn', upTo(2)),
        otp: limits(heater.stop, between(-99.9, 104)),
        shumi: limits(dryer.start, between(0, 100), between(0, 100)),
        'fix-t': calibrate(heater),
        'fix-h': calibrate(dryer),
        unit({ param }) {
          if ((param === 'C' || param === 'F') && param !== state[UNIT]) {
            const convert = (place: number, zero: number) =>
              (state[place] = Math.round(param === 'F' ? n(place) * 1.8 + zero : (n(place) - zero) / 1.8));
            convert(heater.reading, 320);
            convert(heater.stop, 320);
            convert(heater.offset, 0);
            state[UNIT] = param;
          }
          status();
        },
      },
    },
    controls: {
      temperature: happens(heater.reading, measured),
      humidity: happens(dryer.reading, measured),
      temperatureAlarm: happens(heater.alarm, Number),
      humidityAlarm: happens(dryer.alarm, Number),
      sensor: happens(NO_SENSOR, there => Number(!there)),
    },
  };
};
