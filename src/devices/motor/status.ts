/** The motor controller's status list as a record with names. What the list doesn't tell is NaN, or has no value. */
import { numberOf } from '../kit/readings/numberOf';
import { statusPositions } from '../kit/readings/statusPositions';
import { itemAt, isOn } from '../kit/readings/readings';
import { getFreqSliderValueByFreq, parseFreq, type Quantity } from './codes';

function integerAt(list: unknown, position: number): number {
  const number = numberOf(itemAt(list, position));
  return Number.isSafeInteger(number) ? number : NaN;
}

/** Whatever else a list lacks, without its mode none of its duties can be read. */
export const isStatusList = (list: unknown): boolean => integerAt(list, 0) >= 0;

export function parseStatus(list: unknown) {
  const numberFrom = (position: number) => integerAt(list, position);
  const parseQuantity = (position: number, hasLargeUnit: (code: number) => boolean): Quantity => ({
    value: parseFreq(numberFrom(position), numberFrom(position + 1)),
    unit: Number(hasLargeUnit(numberFrom(position + 1))),
  });
  const parseFrequency = (position: number) => parseQuantity(position, code => code > 0);
  const parseTime = (position: number) => parseQuantity(position, code => code === 3);
  const parseSliderValue = (position: number) =>
    getFreqSliderValueByFreq(numberFrom(position), numberFrom(position + 1));
  return {
    /** 0 normal, 1 fine. */
    workMode: numberFrom(0),
    freq: parseFrequency(1),
    freqSliderValue: parseSliderValue(1),
    duty: numberFrom(3),
    /** The output runs. */
    kaiGuan: isOn(numberFrom(statusPositions.motor.on)),
    dutyLowerLimit: numberFrom(5),
    dutyTopLimit: numberFrom(6),
    freqLowerLimit: parseFrequency(7),
    freqSliderLowerLimit: parseSliderValue(7),
    freqTopLimit: parseFrequency(9),
    freqSliderTopLimit: parseSliderValue(9),
    /** The delay of the start. */
    yanShiTime: parseTime(11),
    yanShiKaiGuan: numberFrom(13),
    /** The longest run. */
    zuiDaTime: parseTime(14),
    zuiDaKaiGuan: numberFrom(16),
    shangDianStatus: numberFrom(17),
    weixinNotice: itemAt(list, 19) === 1,
    buttonLock: numberFrom(20),
    /** Soft start and soft stop, in seconds. */
    ruanQiDongTime: numberFrom(21),
    ruanQiDongKaiGuan: numberFrom(22),
    ruanTingZhiTime: numberFrom(23),
    ruanTingZhiKaiGuan: numberFrom(24),
    /** The levels of the outputs for brake and direction. */
    a1State: numberFrom(25),
    a2State: numberFrom(26),
    /** 0: each output by itself; 1: both as a combination. */
    a1a2KongZhi: numberFrom(27),
    /** The level that brakes, and the one that turns forward. */
    a1DianPing: numberFrom(28),
    a2DianPing: numberFrom(29),
    /** 1: the duty follows the analog input. */
    moNiLiang: numberFrom(30),
  };
}

/** The field of the status that each switch shows. */
export const switchFields = {
  '0_10v': 'moNiLiang',
  lock: 'buttonLock',
  wechat: 'weixinNotice',
  dly_sw: 'yanShiKaiGuan',
  opt_sw: 'zuiDaKaiGuan',
  st_sw: 'ruanQiDongKaiGuan',
  sp_sw: 'ruanTingZhiKaiGuan',
} as const;

/** The two outputs while each stands by itself. One is on while its level is the active one. */
export const outputFields = {
  brake: { level: 'a1State', active: 'a1DianPing' },
  dir: { level: 'a2State', active: 'a2DianPing' },
} as const;
export type Output = keyof typeof outputFields;

/** The Modbus rate and address. */
export const parseBusSettings = (list: unknown) => ({
  boTeLv: integerAt(list, 31) || 9600,
  sheBeiDiZhi: integerAt(list, 32) || 1,
});

/** A number of the status as a field shows it. */
export const formatNumber = (number: number): string | undefined => (Number.isNaN(number) ? undefined : String(number));
