/**
 * A simulated climate controller for a piano, with a heater and a dehumidifier. In the status, temperatures and
 * humidity are in tenths, for example 218 for 21.8 °C. In commands, they are decimal numbers, for example 21.8.
 */
import type { BehaviourFactory, CommandHandler } from '../device.mts';
import { toUpgradeResult } from '../parts/firmwareHandlers.mts';
import { numberBetween, createWriteHandlers, onOff, parseNumbers, integerUpTo, type Range } from '../parts/ranges.mts';
import { moveReadingTowards } from '../parts/state.mts';

/**
 * Positions in the status array. `MODE` is "A" for automatic or "M" for manual, and `STOPPED` is 1 during an emergency
 * stop.
 */
const [MODE, UNIT, STOPPED, NO_SENSOR] = [0, 1, 15, 16];
/**
 * Positions of the values for the heater. `powerOn` is the state of the relay when the power returns after a failure.
 */
const heater = { relay: 2, reading: 3, stop: 4, offset: 5, alarm: 6, powerOn: 7 };
/** Positions of the values for the dehumidifier. */
const dryer = { relay: 8, reading: 9, start: 10, stop: 11, offset: 12, alarm: 13, powerOn: 14 };

const toTenths = (reading: number) => Math.round(reading * 10);

export const createPianoClimate = (): BehaviourFactory => device => {
  const state: unknown[] = ['A', 'C', 0, 218, 240, 0, 0, 2, 0, 562, 600, 500, 0, 0, 2, 0, 0];
  const getValueAt = (position: number) => Number(state[position]);

  /**
   * Switches the heater off if the temperature has reached its limit, and the dehumidifier off if the humidity has
   * reached its limit.
   */
  const stopAtLimits = () => {
    if (getValueAt(heater.reading) >= getValueAt(heater.stop)) state[heater.relay] = 0;
    if (getValueAt(dryer.reading) <= getValueAt(dryer.stop)) state[dryer.relay] = 0;
  };
  const updateRelays = () => {
    if (state[MODE] === 'A') {
      // The heater starts one degree below its limit.
      if (getValueAt(heater.reading) <= getValueAt(heater.stop) - 10) state[heater.relay] = 1;
      if (getValueAt(dryer.reading) >= getValueAt(dryer.start)) state[dryer.relay] = 1;
      stopAtLimits();
    }
    for (const { relay, alarm } of [heater, dryer]) {
      const mustBeOff = getValueAt(STOPPED) || getValueAt(NO_SENSOR) || getValueAt(alarm);
      if (mustBeOff) state[relay] = 0;
    }
  };
  const reportStatus = () => {
    updateRelays();
    device.sendReport('PROWT', { param: state, ERR: 0 });
  };

  const moveReading = (position: number, target: number) => {
    state[position] = toTenths(moveReadingTowards(device, getValueAt(position) / 10, target));
  };
  // Report new readings only about every 31 seconds, because each report replaces the values that the user is typing in
  // the app.
  device.updateRegularly(
    state,
    () => {
      if (getValueAt(NO_SENSOR)) return;
      moveReading(heater.reading, getValueAt(heater.stop) / 10 + (getValueAt(heater.relay) ? 2 : -4));
      moveReading(dryer.reading, getValueAt(dryer.relay) ? 30 : 65);
      stopAtLimits();
    },
    31_000,
  );

  /**
   * Creates the handler for a command that changes `field` of the heater or the dehumidifier. The first number in
   * `param` is 0 for the heater and 1 for the dehumidifier. The second number is the new value.
   */
  const createOutputHandler =
    (field: 'relay' | 'powerOn', range: Range): CommandHandler =>
    ({ param }) => {
      const choice = parseNumbers(param, onOff, range);
      if (choice) {
        const [isDryer, value] = choice;
        const output = isDryer ? dryer : heater;
        state[output[field]] = value;
      }
      reportStatus();
    };
  /** Parses decimal numbers and converts them to tenths. Returns an empty list if a number is invalid. */
  const parseTenths = (param: unknown, ...ranges: Range[]) => parseNumbers(param, ...ranges)?.map(toTenths) ?? [];
  /**
   * Creates the handler that writes one limit or several limits, starting at this position of the status array. If a
   * limit is invalid, nothing changes.
   */
  const createLimitHandler =
    (position: number, ...ranges: Range[]): CommandHandler =>
    ({ param }) => {
      const values = parseTenths(param, ...ranges);
      state.splice(position, values.length, ...values);
      reportStatus();
    };
  /**
   * Creates the handler that changes the calibration offset of a sensor. The reading contains the offset, so it
   * changes, too.
   */
  const createCalibrationHandler =
    ({ reading, offset }: typeof heater): CommandHandler =>
    ({ param }) => {
      const oldOffset = getValueAt(offset);
      const [newOffset = oldOffset] = parseTenths(param, numberBetween(-99.9, 99.9));
      state[reading] = getValueAt(reading) + newOffset - oldOffset;
      state[offset] = newOffset;
      reportStatus();
    };
  /**
   * Converts the value at `position` of the status array to `newUnit`. `freezingPoint` is 320 (32 °F in tenths) for a
   * temperature, and 0 for a difference between two temperatures.
   */
  const convertStateValueToUnit = (newUnit: 'C' | 'F', position: number, freezingPoint: number) => {
    const value = getValueAt(position);
    state[position] = Math.round(newUnit === 'F' ? value * 1.8 + freezingPoint : (value - freezingPoint) / 1.8);
  };
  /** Creates a function with which a test sets a value. `toStateValue` converts it for the status array. */
  const createStateControl = (position: number, toStateValue: (value: never) => number) => (value: never) => {
    state[position] = toStateValue(value);
    reportStatus();
  };

  return {
    reportStatus,
    reportUpgradeResult(err) {
      device.sendReport('ClientProducerToServer', { method: 'update', param: toUpgradeResult(err) });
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
            convertStateValueToUnit(param, heater.reading, 320);
            convertStateValueToUnit(param, heater.stop, 320);
            convertStateValueToUnit(param, heater.offset, 0);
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
