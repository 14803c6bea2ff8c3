/** The heater and dehumidifier for a piano. It reports readings, limits and offsets in tenths, and is sent whole units. */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { between, createWriteHandlers, onOff, parseNumbers, upTo, type Range } from '../parts/ranges.mts';
import { stepTowards } from '../parts/state.mts';

/** The places of the status array. */
const [MODE, UNIT, STOPPED, NO_SENSOR] = [0, 1, 15, 16];
/**
 * Indexes into the status array. Heater and dryer share the names `relay`, `reading`, `offset`,
 * `alarm` and `powerOn`, so the code below can handle either object in the same way.
 */
const heater = { relay: 2, reading: 3, stop: 4, offset: 5, alarm: 6, powerOn: 7 };
const dryer = { relay: 8, reading: 9, start: 10, stop: 11, offset: 12, alarm: 13, powerOn: 14 };

export const createPianoClimate = (): BehaviourFactory => device => {
  // Readings, limits and offsets are tenths: 218 is 21.8 and the heater limit 240 is 24.0. The
  // dryer starts at 600 and stops at 500. Handlers change this array in place.
  const state: unknown[] = ['A', 'C', 0, 218, 240, 0, 0, 2, 0, 562, 600, 500, 0, 0, 2, 0, 0];
  const valueAt = (position: number) => Number(state[position]);

  /** These hold in both modes: what was switched on by hand stops there too. */
  const stopAtLimits = () => {
    if (valueAt(heater.reading) >= valueAt(heater.stop)) state[heater.relay] = 0;
    if (valueAt(dryer.reading) <= valueAt(dryer.stop)) state[dryer.relay] = 0;
  };
  const updateRelays = () => {
    if (state[MODE] === 'A') {
      // The gap of 10 tenths keeps the relay from chattering. With a limit of 240 the heater
      // starts at 230 or below and stops at 240. In between, it keeps its state.
      if (valueAt(heater.reading) <= valueAt(heater.stop) - 10) state[heater.relay] = 1;
      if (valueAt(dryer.reading) >= valueAt(dryer.start)) state[dryer.relay] = 1;
      // Runs after the switching on, so that off wins if both conditions hold, as when the dryer's
      // start is set below its stop.
      stopAtLimits();
    }
    // Comes last because a stop, a lost sensor or an alarm overrides both the automatic mode and a
    // relay switched on by hand.
    for (const { relay, alarm } of [heater, dryer])
      if (valueAt(STOPPED) || valueAt(NO_SENSOR) || valueAt(alarm)) state[relay] = 0;
  };
  const reportStatus = () => {
    // Must precede the report, so that the relays sent already match the values a handler has just
    // changed.
    updateRelays();
    device.sendReport('PROWT', { param: state, ERR: 0 });
  };

  const moveReading = (position: number, target: number) =>
    (state[position] = Math.round(stepTowards(device, valueAt(position) / 10, target) * 10));
  // Each report overwrites what is being typed on its screen.
  device.simulate(
    state,
    () => {
      if (valueAt(NO_SENSOR)) return;
      // The targets lie beyond the switching points, so the relay keeps cycling in automatic mode.
      // With a limit of 24.0 the reading heads for 26 while heating and for 20 otherwise.
      moveReading(heater.reading, valueAt(heater.stop) / 10 + (valueAt(heater.relay) ? 2 : -4));
      moveReading(dryer.reading, valueAt(dryer.relay) ? 30 : 65);
      stopAtLimits();
    },
    31_000,
  );

  /** `param` says first which is meant: 0 the heater, 1 the dehumidifier. */
  const createHandlerForBoth =
    (field: 'relay' | 'powerOn', range: Range): CommandHandler =>
    ({ param }) => {
      const choice = parseNumbers(param, onOff, range);
      // An invalid `param` changes nothing, but the status is still reported. In automatic mode
      // that report can switch the relay straight back.
      if (choice) state[(choice[0] ? dryer : heater)[field]] = choice[1];
      reportStatus();
    };
  const parseTenths = (param: unknown, ...ranges: Range[]) =>
    parseNumbers(param, ...ranges)?.map(v => Math.round(v * 10)) ?? [];
  const createLimitHandler =
    (position: number, ...ranges: Range[]): CommandHandler =>
    ({ param }) => {
      const values = parseTenths(param, ...ranges);
      // An empty list replaces nothing, so invalid input keeps the old limits. Two values fill
      // neighbouring positions: 60 and 50 become 600 and 500 at `start` and `stop`.
      state.splice(position, values.length, ...values);
      reportStatus();
    };
  const createCalibration =
    ({ reading, offset }: typeof heater): CommandHandler =>
    ({ param }) => {
      const [correction = valueAt(offset)] = parseTenths(param, between(-99.9, 99.9));
      // The reading already contains the old offset, so only the difference is added. With reading
      // 233 and offset 15, a new offset of 5 gives 223.
      state[reading] = valueAt(reading) + correction - valueAt(offset);
      state[offset] = correction;
      reportStatus();
    };
  const createControl = (position: number, toStateValue: (value: never) => number) => (value: never) => {
    state[position] = toStateValue(value);
    reportStatus();
  };
  const toTenths = (reading: number) => Math.round(reading * 10);

  return {
    reportStatus,
    reportUpgradeResult(err) {
      device.sendReport('ClientProducerToServer', { method: 'update', param: err || 2 });
      reportStatus();
    },
    handlers: {
      APPWT: {
        find: reportStatus,
        ...createWriteHandlers(state, { stop: [STOPPED, onOff] }, reportStatus),
        oprate({ param }) {
          if (param === 'A' || param === 'M') state[MODE] = param;
          reportStatus();
        },
        relay: createHandlerForBoth('relay', onOff),
        poweron: createHandlerForBoth('powerOn', upTo(2)),
        otp: createLimitHandler(heater.stop, between(-99.9, 104)),
        shumi: createLimitHandler(dryer.start, between(0, 100), between(0, 100)),
        'fix-t': createCalibration(heater),
        'fix-h': createCalibration(dryer),
        unit({ param }) {
          // Converting again to the unit already in use would corrupt the values, so a repeated
          // command only reports.
          if ((param === 'C' || param === 'F') && param !== state[UNIT]) {
            const convert = (position: number, freezingPoint: number) =>
              (state[position] = Math.round(
                param === 'F' ? valueAt(position) * 1.8 + freezingPoint : (valueAt(position) - freezingPoint) / 1.8,
              ));
            // 320 is 32 °F in tenths: 218 becomes 712. The offset is a difference between
            // temperatures, so it is scaled without that shift: 10 becomes 18.
            convert(heater.reading, 320);
            convert(heater.stop, 320);
            convert(heater.offset, 0);
            state[UNIT] = param;
          }
          reportStatus();
        },
      },
    },
    controls: {
      temperature: createControl(heater.reading, toTenths),
      humidity: createControl(dryer.reading, toTenths),
      temperatureAlarm: createControl(heater.alarm, Number),
      humidityAlarm: createControl(dryer.alarm, Number),
      sensor: createControl(NO_SENSOR, there => Number(!there)),
    },
  };
};
