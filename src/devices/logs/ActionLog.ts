/** The log of what a device has switched, when, and why. */
import { Screen } from '../../navigation/Screen';
import { keepChinese, t, type TextKey } from '../../shell/i18n';
import { asText } from '../../shell/backEnd/records';
import type { LogRecord } from '../kit/history/cloudLog';
import { createLogList, type LogParams, formatRecordTime } from './records/createLogList';
import { LogRange } from './records/LogRange';

/** Why the device has switched, by the field `tp` of the log record. */
const causeTexts = new Map<string, TextKey>([
  ['0', 'SHEBEICAOZUO上电'],
  ['1', 'SHEBEICAOZUO按键'],
  ['2', 'SHEBEICAOZUO定时器'],
  ['3', 'SHEBEICAOZUOAPP'],
  ['4', 'SHEBEICAOZUO点动'],
  ['5', 'SHEBEICAOZUO加热模式'],
  ['6', 'SHEBEICAOZUO制冷模式'],
  ['7', 'SHEBEICAOZUO加湿模式'],
  ['8', 'SHEBEICAOZUO除湿模式'],
  ['9', 'SHEBEICAOZUO高温报警'],
  ['10', 'SHEBEICAOZUO低温报警'],
  ['11', 'DIANYUANRIZHI过压保护'],
  ['12', 'DIANYUANRIZHI过流保护'],
  ['13', 'DIANYUANRIZHI功率保护'],
  ['14', 'DIANYUANRIZHI输入欠压'],
  ['15', 'DIANYUANRIZHI最大容量'],
  ['16', 'DIANYUANRIZHI最大时间'],
  ['17', 'DIANYUANRIZHI过温保护'],
  ['18', 'DIANYUANRIZHI电压异常'],
  ['19', 'DIANYUANRIZHI最大能量'],
  ['20', '探头高温'],
  ['21', '电池充满'],
  ['22', '电池充电'],
  ['40', '传感器异常后动作'],
]);

/** For level controllers, these codes have another meaning: level rising, falling, too high or too low. */
const levelCauseTexts = new Map([
  ['5', keepChinese('递增中')],
  ['6', keepChinese('递减中')],
  ['9', keepChinese('液位过高')],
  ['10', keepChinese('液位过低')],
]);

/** What the device has switched, by the field `cz` of the log record. */
const actionTexts = new Map<string, TextKey>([
  ['0', 'SHEBEICAOZUO继电器断开'],
  ['1', 'SHEBEICAOZUO继电器吸合'],
  ['2', 'SHEBEICAOZUO开机'],
  ['3', 'SHEBEICAOZUO软关机'],
  ['4', 'SHEBEICAOZUO强制关机'],
  ['5', 'SHEBEICAOZUO重启'],
  ['6', 'SHEBEICAOZUO急停关闭'],
  ['7', 'SHEBEICAOZUO急停开启'],
  ['8', 'YAOKONG开启'],
  ['9', 'YAOKONG暂停'],
  ['10', 'YAOKONG关闭'],
  ['11', 'DIANYUANRIZHI关闭输出'],
  ['12', 'DIANYUANRIZHI打开输出'],
]);

interface Params extends Omit<LogParams, 'nickName'> {
  /** The bus address of a power supply that is a slave. The log then contains only its records. */
  addValue: number | string | null;
}

export class ActionLog extends Screen<Params> {
  readonly range = new LogRange(this);
  readonly list = createLogList(this, {
    createFilter: () => ({
      store: 'wenshidu',
      topic: 'JDQ',
      mac: this.params.macAddress ?? '',
      add: this.params.addValue ?? undefined,
      ...this.range.unixSeconds,
    }),
    parseRecord: (record: LogRecord) => [
      this.cuoZuoLeiXing(asText(record['tp'])),
      formatRecordTime(record),
      this.caoZuoDongZuo(asText(record['cz'])),
    ],
  });

  protected override onOpen() {
    void this.list.getLogs();
  }

  /** "Operation type": the text for the cause. */
  protected cuoZuoLeiXing(tp: string): string {
    const key = causeTexts.get(tp);
    return key ? t(key) : tp;
  }

  /** "Operation": the text for the action. */
  private caoZuoDongZuo(cz: string): string {
    const key = actionTexts.get(cz);
    return key ? t(key) : '';
  }
}

export class LevelActionLog extends ActionLog {
  protected override cuoZuoLeiXing(tp: string): string {
    return levelCauseTexts.get(tp) ?? super.cuoZuoLeiXing(tp);
  }
}
