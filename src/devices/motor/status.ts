/**
 * Parses the status list of the motor controller into a record. Numbers that are missing in the list become NaN.
 * Frequencies and times that are missing have no value.
 */
import { parseNumber } from '../kit/readings/parseNumber';
import { statusPositions } from '../kit/readings/statusPositions';
import { itemAt, parseSwitch } from '../kit/readings/readings';
import {
  frequencyUnits,
  getFreqSliderValueByFreq,
  parseFreq,
  type Quantity,
  quantityCodes,
  timeUnits,
} from './quantities';

function integerAt(list: unknown, position: number): number {
  const number = parseNumber(itemAt(list, position));
  return Number.isSafeInteger(number) ? number : NaN;
}

/** Whether a list is a usable status. It must contain the work mode, because the duty cycles depend on it. */
export const isStatusList = (list: unknown): boolean => integerAt(list, 0) >= 0;

export function parseStatus(list: unknown) {
  const numberFrom = (position: number) => integerAt(list, position);
  // The code of a frequency or a time follows its value.
  const parseFrequency = (position: number): Quantity => {
    const code = numberFrom(position + 1);
    const unit = code > quantityCodes.whole ? frequencyUnits.kilohertz : frequencyUnits.hertz;
    return { value: parseFreq(numberFrom(position), code), unit };
  };
  const parseTime = (position: number): Quantity => {
    const code = numberFrom(position + 1);
    const unit = code === quantityCodes.wholeInLargeUnit ? timeUnits.minutes : timeUnits.seconds;
    return { value: parseFreq(numberFrom(position), code), unit };
  };
  const parseSliderValue = (position: number) =>
    getFreqSliderValueByFreq(numberFrom(position), numberFrom(position + 1));
  return {
    /** One of `workModes`. */
    workMode: numberFrom(0),
    freq: parseFrequency(1),
    freqSliderValue: parseSliderValue(1),
    duty: numberFrom(3),
    /** Whether the motor is running. */
    kaiGuan: parseSwitch(numberFrom(statusPositions.motor.on)),
    dutyLowerLimit: numberFrom(5),
    dutyTopLimit: numberFrom(6),
    freqLowerLimit: parseFrequency(7),
    freqSliderLowerLimit: parseSliderValue(7),
    freqTopLimit: parseFrequency(9),
    freqSliderTopLimit: parseSliderValue(9),
    /** The delay before the motor starts. */
    yanShiTime: parseTime(11),
    /** Whether the start delay is enabled. This and the other numbers that say "whether" are 1 for yes and 0 for no. */
    yanShiKaiGuan: numberFrom(13),
    /** The maximum running time. */
    zuiDaTime: parseTime(14),
    /** Whether the maximum running time is enabled. */
    zuiDaKaiGuan: numberFrom(16),
    /** Whether the motor starts when power returns. */
    shangDianStatus: numberFrom(17),
    /** Whether the controller sends notices by WeChat. */
    weixinNotice: itemAt(list, 19) === 1,
    /** Whether the buttons of the controller are locked. */
    buttonLock: numberFrom(20),
    /** The duration of the soft start, in seconds. */
    ruanQiDongTime: numberFrom(21),
    /** Whether the soft start is enabled. */
    ruanQiDongKaiGuan: numberFrom(22),
    /** The duration of the soft stop, in seconds. */
    ruanTingZhiTime: numberFrom(23),
    /** Whether the soft stop is enabled. */
    ruanTingZhiKaiGuan: numberFrom(24),
    /** The level of the output A1 (brake): 1 for high, 0 for low. */
    a1State: numberFrom(25),
    /** The level of the output A2 (direction): 1 for high, 0 for low. */
    a2State: numberFrom(26),
    /** How the user controls A1 and A2: 0 for separately, 1 for a combination of both. */
    a1a2KongZhi: numberFrom(27),
    /** The level of A1 at which the motor brakes. */
    a1DianPing: numberFrom(28),
    /** The level of A2 at which the motor turns forward. */
    a2DianPing: numberFrom(29),
    /** Whether the analog input controls the duty cycle. */
    moNiLiang: numberFrom(30),
  };
}

/** By the method of a switch's command: the field of the status that the switch shows. */
export const switchFields = {
  '0_10v': 'moNiLiang',
  lock: 'buttonLock',
  wechat: 'weixinNotice',
  dly_sw: 'yanShiKaiGuan',
  opt_sw: 'zuiDaKaiGuan',
  st_sw: 'ruanQiDongKaiGuan',
  sp_sw: 'ruanTingZhiKaiGuan',
} as const;

/**
 * By output: the field of the status with its present level, and the field with its active level, at which the motor
 * brakes or turns forward.
 */
export const outputFields = {
  brake: { level: 'a1State', activeLevel: 'a1DianPing' },
  dir: { level: 'a2State', activeLevel: 'a2DianPing' },
} as const;
export type Output = keyof typeof outputFields;

/** Parses the baud rate and the controller's address on the Modbus. Only used for reports over the broker. */
export const parseBusSettings = (list: unknown) => ({
  /** The baud rate. */
  boTeLv: integerAt(list, 31) || 9600,
  /** The address. */
  sheBeiDiZhi: integerAt(list, 32) || 1,
});

/** Formats a number of the status. Returns `undefined` if it is missing. */
export const formatNumber = (number: number): string | undefined => (Number.isNaN(number) ? undefined : String(number));
