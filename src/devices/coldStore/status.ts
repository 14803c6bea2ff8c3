/** What a cold store's status says beyond the numbers that are set on it. */
import { twoDigits } from '../../shell/dates';
import { keepChinese } from '../../shell/i18n';
import { numberOf } from '../kit/readings/numberOf';
import { toRawNumber } from '../kit/readings/decimals';
import { numericText, isCode } from '../kit/readings/readings';

export type StageName = 'cooling' | 'defrost';

export const convertSecondsToMinutesAndSeconds = (seconds: number | undefined): string =>
  seconds === undefined ? '--' : keepChinese(`${Math.trunc(seconds / 60)}分${twoDigits(seconds % 60)}秒`);

export const convertMinutesToHoursAndMinutes = (minutes: number | undefined): string =>
  minutes === undefined ? '--' : keepChinese(`${Math.trunc(minutes / 60)}时${minutes % 60}分`);

const runStates = ['待机', '制冷延时', '制冷', '除霜', '滴水'].map(keepChinese);
const alarmTexts = [undefined, keepChinese('异常'), keepChinese('高温'), keepChinese('低温')];

/** The two waits show how long they last. */
function huoQuZhuangTai(code: number, seconds: number | undefined): string {
  return (runStates[code] ?? '--') + (code === 1 || code === 4 ? convertSecondsToMinutesAndSeconds(seconds) : '');
}

/** The status is the one list that comes without a method. */
export const isStatusMethod = (method: unknown): boolean => method === undefined || method === null;

/** Codes that the status lacks are NaN, all else that it lacks is `undefined`. */
export function parseStatus(param: readonly unknown[]) {
  const runState = numberOf(param[1]);
  const codeOrNull = (code: unknown) => (isCode(code, 0) ? null : code);
  return {
    power: numberOf(param[0]),
    runText: huoQuZhuangTai(runState, toRawNumber(param[2], 0)),
    storeTemperature: numericText(param[3]),
    defrostTemperature: numericText(param[25]),
    alarm: alarmTexts[numberOf(param[14])],
    isDefrostEnabled: numericText(param[18]) === undefined ? undefined : isCode(param[18], 1),
    /** Mode 0 is manual. The counter of a manual run is in minutes for cooling, in seconds for defrost. */
    cooling: { isRunning: runState === 2, mode: numberOf(param[5]), counter: toRawNumber(param[19], 0) },
    defrost: { isRunning: runState === 3, mode: numberOf(param[9]), counter: toRawNumber(param[20], 0) },
    chanPinXingHao: codeOrNull(param[23]),
    chanPinGuJianVersion: codeOrNull(param[24]),
  };
}
