/** The status array of the thermostats. */

/**
 * The positions of the values in most thermostats. Some models have more values, or use a position for a different
 * value. The file of such a model defines its own positions.
 *
 * The first thermostat family (`createBaseThermostat`) has no `notices` and no `led`. It uses their positions, 20 and
 * 21, for the model and the firmware version, and has no values after `busAddress`.
 */
export const positions = {
  relay: 0,
  /** "A" for automatic, "M" for manual. */
  mode: 1,
  /**
   * The state of the relay when the power returns after a failure: 0 for off, 1 for on, and 2 for the same state as
   * before.
   */
  powerOn: 2,
  reading: 3,
  unit: 4,
  /** "H" if the relay raises the reading, "C" if it lowers the reading. */
  direction: 5,
  /** The start temperature if `usesStartAndStop` returns true. Otherwise the set point. */
  firstThreshold: 6,
  /** The stop temperature if `usesStartAndStop` returns true. Otherwise the hysteresis. */
  secondThreshold: 7,
  offset: 8,
  switchingDelay: 9,
  highAlarmEnabled: 10,
  highAlarm: 11,
  lowAlarmEnabled: 12,
  lowAlarm: 13,
  buzzer: 14,
  fault: 15,
  /** How often the device uploads its readings. The unit of this number is at the next position. */
  uploadFrequency: 16,
  emergencyStop: 18,
  switchingDelayEnabled: 19,
  notices: 20,
  led: 21,
  baudRate: 22,
  busAddress: 23,
  model: 24,
  firmware: 25,
};

export type ValueName = keyof typeof positions;

/** The values of `fault`. */
export const faults = { none: 0, sensorLost: 1, tooHigh: 2, tooLow: 3 };

/** The initial values of the status array, up to `busAddress`. */
export const baseState = [0, 'A', 2, 24.4, 'C', 'H', 25, 1, 0, 0, 0, 60, 0, 2, 1, 0, 5, 1, 0, 0, 0, 0, 9600, 1];

export const getNumber = (state: unknown[], name: ValueName) => Number(state[positions[name]]);

/** Whether this model has a start and a stop temperature. Other models have a set point and a hysteresis. */
export const usesStartAndStop = (state: unknown[]) =>
  getNumber(state, 'model') >= 20481 && getNumber(state, 'model') <= 20633;
