/** The motor controller's status list as a record with names. What the list doesn't tell is NaN, or has no value. */
import { numberOf } from '../kit/readings/numberOf';
import { places } from '../kit/readings/places';
import { at, isOn } from '../kit/readings/readings';
import { getFreqSliderValueByFreq, parseFreq, type Quantity } from './codes';

function numberAt(list: unknown, position: number): number {
  const number = numberOf(at(list, position));
  return Number.isSafeInteger(number) ? number : NaN;
}

/** Whatever else a list lacks, without its mode none of its duties can be read. */
export const isStatus = (list: unknown): boolean => numberAt(list, 0) >= 0;

export function readStatus(list: unknown) {
  const n = (position: number) => numberAt(list, position);
  const quantity = (first: number, large: (code: number) => boolean): Quantity => ({
    value: parseFreq(n(first), n(first + 1)),
    unit: Number(large(n(first + 1))),
  });
  const frequency = (first: number) => quantity(first, code => code > 0);
  const time = (first: number) => quantity(first, code => code === 3);
  const sliderValue = (first: number) => getFreqSliderValueByFreq(n(first), n(first + 1));
  return {
    /** 0 normal, 1 fine. */
    workMode: n(0),
    freq: frequency(1),
    freqSliderValue: sliderValue(1),
    duty: n(3),
    /** The output runs. */
    kaiGuan: isOn(n(places.motor.on)),
    dutyLowerLimit: n(5),
    dutyTopLimit: n(6),
    freqLowerLimit: frequency(7),
    freqSliderLowerLimit: sliderValue(7),
    freqTopLimit: frequency(9),
    freqSliderTopLimit: sliderValue(9),
    /** The delay of the start. */
    yanShiTime: time(11),
    yanShiKaiGuan: n(13),
    /** The longest run. */
    zuiDaTime: time(14),
    zuiDaKaiGuan: n(16),
    shangDianStatus: n(17),
    weixinNotice: at(list, 19) === 1,
    buttonLock: n(20),
    /** Soft start and soft stop, in seconds. */
    ruanQiDongTime: n(21),
    ruanQiDongKaiGuan: n(22),
    ruanTingZhiTime: n(23),
    ruanTingZhiKaiGuan: n(24),
    /** The levels of the outputs for brake and direction. */
    a1State: n(25),
    a2State: n(26),
    /** 0: each output by itself; 1: both as a combination. */
    a1a2KongZhi: n(27),
    /** The level that brakes, and the one that turns forward. */
    a1DianPing: n(28),
    a2DianPing: n(29),
    /** 1: the duty follows the analog input. */
    moNiLiang: n(30),
  };
}

/** The field of the status that each switch shows. */
export const switches = {
  '0_10v': 'moNiLiang',
  lock: 'buttonLock',
  wechat: 'weixinNotice',
  dly_sw: 'yanShiKaiGuan',
  opt_sw: 'zuiDaKaiGuan',
  st_sw: 'ruanQiDongKaiGuan',
  sp_sw: 'ruanTingZhiKaiGuan',
} as const;

/** The two outputs while each stands by itself. One is on while its level is the active one. */
export const outputs = {
  brake: { level: 'a1State', active: 'a1DianPing' },
  dir: { level: 'a2State', active: 'a2DianPing' },
} as const;
export type Output = keyof typeof outputs;

/** The Modbus rate and address. */
export const readBus = (list: unknown) => ({
  boTeLv: numberAt(list, 31) || 9600,
  sheBeiDiZhi: numberAt(list, 32) || 1,
});

/** A number of the status as a field shows it. */
export const shown = (number: number): string | undefined => (Number.isNaN(number) ? undefined : String(number));
