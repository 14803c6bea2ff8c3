/** Parses the status of a cold store. The values that the user can change are defined in `setPoints` and `dialogs`. */
import { twoDigits } from '../../shell/dates';
import { keepChinese } from '../../shell/i18n';
import { parseNumber } from '../kit/readings/parseNumber';
import { roundToInteger } from '../kit/readings/decimals';
import { parseNumericText, equalsCode } from '../kit/readings/readings';

export type StageName = 'cooling' | 'defrost';

export const convertSecondsToMinutesAndSeconds = (seconds: number | undefined): string =>
  seconds === undefined ? '--' : keepChinese(`${Math.trunc(seconds / 60)}分${twoDigits(seconds % 60)}秒`);

export const convertMinutesToHoursAndMinutes = (minutes: number | undefined): string =>
  minutes === undefined ? '--' : keepChinese(`${Math.trunc(minutes / 60)}时${minutes % 60}分`);

const runStates = { standby: 0, coolingDelay: 1, cooling: 2, defrost: 3, dripping: 4 };
/** The index is one of `runStates`. */
const runStateTexts = ['待机', '制冷延时', '制冷', '除霜', '滴水'].map(keepChinese);
/** The mode of a stage in which the user starts each run. */
export const manualMode = 0;
/** The index is the alarm code. */
const alarmTexts = [undefined, keepChinese('异常'), keepChinese('高温'), keepChinese('低温')];

/** Returns the text for a run state. The cooling delay and the dripping also show their time. */
function huoQuZhuangTai(runState: number, seconds: number | undefined): string {
  const text = runStateTexts[runState] ?? '--';
  const showsTime = runState === runStates.coolingDelay || runState === runStates.dripping;
  return showsTime ? text + convertSecondsToMinutesAndSeconds(seconds) : text;
}

/** Whether a report with this method contains the status. Only status reports have no method. */
export const isStatusMethod = (method: unknown): boolean => method === undefined || method === null;

/** `power` and the two modes are `NaN` if they are missing. */
export function parseStatus(param: readonly unknown[]) {
  const runState = parseNumber(param[1]);
  const zeroToNull = (code: unknown) => (equalsCode(code, 0) ? null : code);
  return {
    power: parseNumber(param[0]),
    runText: huoQuZhuangTai(runState, roundToInteger(param[2])),
    storeTemperature: parseNumericText(param[3]),
    defrostTemperature: parseNumericText(param[25]),
    alarm: alarmTexts[parseNumber(param[14])],
    isDefrostEnabled: parseNumericText(param[18]) === undefined ? undefined : equalsCode(param[18], 1),
    /** `counter` is the time of a manual run, in minutes. */
    cooling: {
      isRunning: runState === runStates.cooling,
      mode: parseNumber(param[5]),
      counter: roundToInteger(param[19]),
    },
    /** `counter` is the time of a manual run, in seconds. */
    defrost: {
      isRunning: runState === runStates.defrost,
      mode: parseNumber(param[9]),
      counter: roundToInteger(param[20]),
    },
    /** The code of the product's model. */
    chanPinXingHao: zeroToNull(param[23]),
    /** The code of the product's firmware version. */
    chanPinGuJianVersion: zeroToNull(param[24]),
  };
}
