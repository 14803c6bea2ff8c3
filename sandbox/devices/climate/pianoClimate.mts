/**
 * A simulated climate controller for a piano, with a heater and a dehumidifier. It reports temperatures and humidity in
 * tenths, but commands contain them in °C, °F or percent.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { numberBetween, createWriteHandlers, onOff, parseNumbers, integerUpTo, type Range } from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';

/** Positions in the status array. */
const [MODE, UNIT, STOPPED, NO_SENSOR] = [0, 1, 15, 16];
const heater = { relay: 2, reading: 3, stop: 4, offset: 5, alarm: 6, powerOn: 7 };
const dryer = { relay: 8, reading: 9, start: 10, stop: 11, offset: 12, alarm: 13, powerOn: 14 };

const toTenths = (reading: number) => Math.round(reading * 10);

export const createPianoClimate = (): BehaviourFactory => device => {
  const state: unknown[] = ['A', 'C', 0, 218, 240, 0, 0, 2, 0, 562, 600, 500, 0, 0, 2, 0, 0];
  const valueAt = (position: number) => Number(state[position]);

  /** In both modes, the outputs switch off when the reading reaches its limit. */
  const stopAtLimits = () => {
    if (valueAt(heater.reading) >= valueAt(heater.stop)) state[heater.relay] = 0;
    if (valueAt(dryer.reading) <= valueAt(dryer.stop)) state[dryer.relay] = 0;
  };
  const updateRelays = () => {
    if (state[MODE] === 'A') {
      if (valueAt(heater.reading) <= valueAt(heater.stop) - 10) state[heater.relay] = 1;
      if (valueAt(dryer.reading) >= valueAt(dryer.start)) state[dryer.relay] = 1;
      stopAtLimits();
    }
    for (const { relay, alarm } of [heater, dryer])
      if (valueAt(STOPPED) || valueAt(NO_SENSOR) || valueAt(alarm)) state[relay] = 0;
  };
  const reportStatus = () => {
    updateRelays();
    device.sendReport('PROWT', { param: state, ERR: 0 });
  };

  const moveReading = (position: number, target: number) => {
    state[position] = toTenths(moveReadingTowards(device, valueAt(position) / 10, target));
  };
  // Report rarely, because each report replaces the values that the user is typing in the app.
  device.updateRegularly(
    state,
    () => {
      if (valueAt(NO_SENSOR)) return;
      moveReading(heater.reading, valueAt(heater.stop) / 10 + (valueAt(heater.relay) ? 2 : -4));
      moveReading(dryer.reading, valueAt(dryer.relay) ? 30 : 65);
      stopAtLimits();
    },
    31_000,
  );

  /** The first number of `param` selects the heater (0) or the dehumidifier (1). */
  const createOutputHandler =
    (field: 'relay' | 'powerOn', range: Range): CommandHandler =>
    ({ param }) => {
      const choice = parseNumbers(param, onOff, range);
      if (choice) state[(choice[0] ? dryer : heater)[field]] = choice[1];
      reportStatus();
    };
  const parseTenths = (param: unknown, ...ranges: Range[]) => parseNumbers(param, ...ranges)?.map(toTenths) ?? [];
  const createLimitHandler =
    (position: number, ...ranges: Range[]): CommandHandler =>
    ({ param }) => {
      const values = parseTenths(param, ...ranges);
      state.splice(position, values.length, ...values);
      reportStatus();
    };
  const createCalibrationHandler =
    ({ reading, offset }: typeof heater): CommandHandler =>
    ({ param }) => {
      const [correction = valueAt(offset)] = parseTenths(param, numberBetween(-99.9, 99.9));
      state[reading] = valueAt(reading) + correction - valueAt(offset);
      state[offset] = correction;
      reportStatus();
    };
  /** `freezingPoint` is 32 °F in tenths for a temperature, and 0 for a difference between temperatures. */
  const convertValue = (newUnit: 'C' | 'F', position: number, freezingPoint: number) => {
    const value = valueAt(position);
    state[position] = Math.round(newUnit === 'F' ? value * 1.8 + freezingPoint : (value - freezingPoint) / 1.8);
  };
  const createStateControl = (position: number, toStateValue: (value: never) => number) => (value: never) => {
    state[position] = toStateValue(value);
    reportStatus();
  };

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
        relay: createOutputHandler('relay', onOff),
        poweron: createOutputHandler('powerOn', integerUpTo(2)),
        otp: createLimitHandler(heater.stop, numberBetween(-99.9, 104)),
        shumi: createLimitHandler(dryer.start, numberBetween(0, 100), numberBetween(0, 100)),
        'fix-t': createCalibrationHandler(heater),
        'fix-h': createCalibrationHandler(dryer),
        unit({ param }) {
          if ((param === 'C' || param === 'F') && param !== state[UNIT]) {
            convertValue(param, heater.reading, 320);
            convertValue(param, heater.stop, 320);
            convertValue(param, heater.offset, 0);
            state[UNIT] = param;
          }
          reportStatus();
        },
      },
    },
    controls: {
      temperature: createStateControl(heater.reading, toTenths),
      humidity: createStateControl(dryer.reading, toTenths),
      temperatureAlarm: createStateControl(heater.alarm, Number),
      humidityAlarm: createStateControl(dryer.alarm, Number),
      sensor: createStateControl(NO_SENSOR, there => Number(!there)),
    },
  };
};
