/**
 * Where each value stands in the status lists that the device list reads too: a family's own reader and its tile go by the
 * same names. Those of DC supplies are in `registers.ts`.
 */

/** What thermostats and regulators, which share their classes, have in common. */
const common = { mode: 1, reading: 3, unit: 4, direction: 5, fault: 15 } as const;

// prettier-ignore
export const statusPositions = {
  /** Of relays that report a list in place of a word. */
  relay: { on: 0 },
  motor: { on: 4 },
  /** `wenDuParam`. From `noticeOn` on, a place means something else in some families. */
  thermostat: {
    ...common, relay: 0, powerOn: 2, setPoint: 6, hysteresis: 7, offset: 8, delay: 9, highAlarmOn: 10, high: 11, lowAlarmOn: 12,
    low: 13, buzzerOn: 14, stopped: 18, delayOn: 19, noticeOn: 20, ledOff: 21, baudRate: 22, address: 23, model: 24,
    firmware: 25,
    /** With two relays. */
    power: 26, heatOn: 29, coolOn: 30,
    /** With a program. */
    preAlarm: 26, segment: 27, minutesLeft: 28,
    /** With a record of its runs. */
    panel: { alarmSeconds: 5, setPoint: 6, fluctuation: 7, period: 8, runSeconds: 14 },
    /** With the settings page of a power supply: the firmware counts only while there is a model other than 0. */
    likeSupplies: { model: 21, firmware: 33 },
  },
  /** `wenDuParam` of a single regulator. */
  regulator: {
    ...common, output: 0, power: 2, first: 6, second: 7, offset: 8, delayOn: 9, delay: 10, highOn: 11, high: 12, lowOn: 13,
    low: 14, beep: 16, lock: 17, shutdown: 18, kind: 19, work: 20, powerOn: 21, inching: 22, keepTime: 23,
  },
  /** One channel of a controller with several. */
  channel: {
    reading: 0, unit: 1, output: 2, mode: 3, first: 4, second: 5, direction: 6, power: 7, fault: 8, kind: 10, work: 11,
    delayOn: 13, delay: 14, powerOn: 15, inching: 16, keepTime: 17, programs: 18,
  },
  piano: {
    mode: 0, unit: 1, stop: 15, sensorMissing: 16,
    heater: { relay: 2, reading: 3, end: 4, offset: 5, alarm: 6, powerOn: 7 },
    dehumidifier: { relay: 8, reading: 9, start: 10, end: 11, offset: 12, alarm: 13, powerOn: 14 },
  },
  heatingPad: { reading: 0, on: 1, setPoint: 2, sleep: 3, lock: 4, timer: 7, hours: 8, minutes: 9, zones: 10, fault: 20 },
  acMeter: {
    voltage: 0, current: 1, power: 2, powerFactor: 3, frequency: 4, energy: 5, cost: 6, hours: 7, relay: 8, alarm: 9,
    beep: 10, charge: 11, lock: 12,
  },
  /** The list shows these; the generators' own pages read all, slot by slot. */
  generator: {
    powered: 0, running: 1,
    channels: [{ range: 4, frequency: 5, duty: 6 }, { range: 13, frequency: 14, duty: 15 }],
  },
} as const;
