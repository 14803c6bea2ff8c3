/** What a cold store's status says beyond the numbers that are set on it. */
import { twoDigits } from '../../shell/dates';
import { chinese } from '../../shell/i18n';
import { numberOf } from '../kit/readings/numberOf';
import { rawOf } from '../kit/readings/decimals';
import { asTold, is } from '../kit/readings/readings';

export type StageName = 'cooling' | 'defrost';

export const convertSecondsToMinutesAndSeconds = (seconds: number | undefined): string =>
  seconds === undefined ? '--' : chinese(`${Math.trunc(seconds / 60)}分${twoDigits(seconds % 60)}秒`);

export const convertMinutesToHoursAndMinutes = (minutes: number | undefined): string =>
  minutes === undefined ? '--' : chinese(`${Math.trunc(minutes / 60)}时${minutes % 60}分`);

const runStates = ['待机', '制冷延时', '制冷', '除霜', '滴水'].map(chinese);
const alarms = [undefined, chinese('异常'), chinese('高温'), chinese('低温')];

/** The two waits show how long they last. */
function huoQuZhuangTai(code: number, seconds: number | undefined): string {
  return (runStates[code] ?? '--') + (code === 1 || code === 4 ? convertSecondsToMinutesAndSeconds(seconds) : '');
}

/** The status is the one list that comes without a method. */
export const isStatus = (method: unknown): boolean => method === undefined || method === null;

/** Codes that the status lacks are NaN, all else that it lacks is `undefined`. */
export function statusOf(param: readonly unknown[]) {
  const runState = numberOf(param[1]);
  const codeOrNull = (code: unknown) => (is(code, 0) ? null : code);
  return {
    power: numberOf(param[0]),
    runText: huoQuZhuangTai(runState, rawOf(param[2], 0)),
    storeTemperature: asTold(param[3]),
    defrostTemperature: asTold(param[25]),
    alarm: alarms[numberOf(param[14])],
    defrostEnabled: asTold(param[18]) === undefined ? undefined : is(param[18], 1),
    /** Mode 0 is manual. The counter of a manual run is in minutes for cooling, in seconds for defrost. */
    cooling: { running: runState === 2, mode: numberOf(param[5]), counter: rawOf(param[19], 0) },
    defrost: { running: runState === 3, mode: numberOf(param[9]), counter: rawOf(param[20], 0) },
    chanPinXingHao: codeOrNull(param[23]),
    chanPinGuJianVersion: codeOrNull(param[24]),
  };
}
