/**
 * The position of each value in the status arrays of the device families. Both the device list and the screens of a
 * family use them. For DC power supplies see `registers.ts`.
 */

/** Positions that are the same for thermostats and regulators. */
const common = { mode: 1, reading: 3, unit: 4, direction: 5, fault: 15 } as const;

// prettier-ignore
export const statusPositions = {
  /** For relays that report an array instead of "open" or "close". */
  relay: { on: 0 },
  motor: { on: 4 },
  /** The array `wenDuParam` of a thermostat. From `noticeOn` on, some positions have another meaning on some models. */
  thermostat: {
    ...common, relay: 0, powerOnState: 2, setPoint: 6, hysteresis: 7, offset: 8, delay: 9, highAlarmOn: 10, high: 11, lowAlarmOn: 12,
    low: 13, buzzerOn: 14, emergencyStop: 18, delayOn: 19, noticeOn: 20, ledOff: 21, baudRate: 22, address: 23, model: 24,
    firmware: 25,
    /** Only thermostats with one relay for heating and one for cooling. */
    power: 26, heatOn: 29, coolOn: 30,
    /** Only thermostats that run a temperature program. */
    preAlarm: 26, segment: 27, minutesLeft: 28,
    /** Only thermostats that log their on, off and alarm periods. */
    panel: { alarmSeconds: 5, setPoint: 6, fluctuation: 7, period: 8, runSeconds: 14 },
    /** Only thermostats whose settings page is that of a power supply. Ignore `firmware` if `model` is 0. */
    supplyLayout: { model: 21, firmware: 33 },
  },
  /**
   * The array `wenDuParam` of a regulator with one channel. Depending on `thresholdKind`, the two thresholds are the
   * start and stop values, or the set point and the hysteresis.
   */
  regulator: {
    ...common, output: 0, power: 2, firstThreshold: 6, secondThreshold: 7, offset: 8, delayOn: 9, delay: 10, highOn: 11,
    high: 12, lowOn: 13, low: 14, beep: 16, lock: 17, shutdown: 18, thresholdKind: 19, workState: 20, powerOnState: 21,
    inching: 22, holdTime: 23,
  },
  /** One channel of a multi-channel controller. Names as for `regulator`. */
  channel: {
    reading: 0, unit: 1, output: 2, mode: 3, firstThreshold: 4, secondThreshold: 5, direction: 6, power: 7, fault: 8,
    thresholdKind: 10, workState: 11, delayOn: 13, delay: 14, powerOnState: 15, inching: 16, holdTime: 17, programs: 18,
  },
  /** A climate controller for pianos, with a heater and a dehumidifier. */
  piano: {
    mode: 0, unit: 1, stop: 15, sensorMissing: 16,
    heater: { relay: 2, reading: 3, end: 4, offset: 5, alarm: 6, powerOnState: 7 },
    dehumidifier: { relay: 8, reading: 9, start: 10, end: 11, offset: 12, alarm: 13, powerOnState: 14 },
  },
  /** Only the value that the device list shows; the screen of a cold store reads the whole array. */
  coldStore: { alarm: 14 },
  heatingPad: { reading: 0, on: 1, setPoint: 2, sleep: 3, lock: 4, timer: 7, hours: 8, minutes: 9, zones: 10, fault: 20 },
  acMeter: {
    voltage: 0, current: 1, power: 2, powerFactor: 3, frequency: 4, energy: 5, cost: 6, hours: 7, relay: 8, alarm: 9,
    beep: 10, charge: 11, lock: 12,
  },
  /** PWM generators. Only the values that the device list shows; their own screens read the whole array. */
  generator: {
    powered: 0, running: 1,
    channels: [{ range: 4, frequency: 5, duty: 6 }, { range: 13, frequency: 14, duty: 15 }],
  },
} as const;
