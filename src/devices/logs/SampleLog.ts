/** The temperatures, humidities or levels that a device has uploaded: listed, charted and exported. */
import { Screen, observableState } from '../../navigation/Screen';
import { joinTexts, t } from '../../shell/i18n';
import { asOptionalNumber } from '../../shell/backEnd/records';
import { toRawNumber, shiftAndRound } from '../kit/readings/decimals';
import { unitSymbol } from '../kit/readings/degrees';
import { LogExport, csvRowOf, temperatureHeader } from './records/LogExport';
import { createLogList, type LogParams, type LogSource, formatRecordTime } from './records/logPages';
import { LogRange } from './records/LogRange';

export interface Sample {
  time: string;
  /** Its time on the chart. */
  label: string;
  /** In °C or percent. */
  wd: number | undefined;
}

interface SampleLogParams extends LogParams {
  wenDuDanWei: string;
  /** The device had not told its unit when the log was opened. */
  isUnitGuessed?: boolean;
}

export class SampleLog extends Screen<SampleLogParams> {
  /** Its head has nothing to change: a hygrostat logs no temperatures. */
  readonly hasOneUnit: boolean = this.params.wenDuDanWei === '%' && !this.params.isUnitGuessed;
  /** "C", "F" or "%"; a device may not have told. */
  readonly state = observableState({ wenDuDianWei: this.params.wenDuDanWei });
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  readonly list = createLogList<Sample>(
    this,
    () => this.source(),
    record => ({
      time: formatRecordTime(record),
      label: formatRecordTime(record, 'yyyy/M/d hh:mm:ss'),
      wd: asOptionalNumber(record['wd']),
    }),
  );

  protected override onOpen() {
    void this.list.getLogs();
  }

  private source(): LogSource {
    const topic = this.state.wenDuDianWei === '%' ? 'SD' : 'WSD';
    return { store: 'wenshidu', topic, mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  get valueHeader(): string {
    const sign = unitSymbol(this.state.wenDuDianWei, '℉', '%');
    return joinTexts(t(sign === '%' ? '湿度' : 'WENDURIZHI温度'), sign);
  }

  protected get isFahrenheit(): boolean {
    return this.state.wenDuDianWei === 'F';
  }

  formatValue({ wd }: Sample): string {
    const valueInMillionths = toRawNumber(wd, 6);
    if (valueInMillionths === undefined) return '--';
    return String(this.isFahrenheit ? Number(shiftAndRound(valueInMillionths * 18 + 320e6, 7, 1)) : wd);
  }

  /** "%" never comes back. */
  switchUnit() {
    this.state.wenDuDianWei = this.state.wenDuDianWei === 'C' ? 'F' : 'C';
    this.list.reload();
  }

  /** Never asks for credits, and says nothing of a failure. */
  async daoChuShuJu() {
    const { logExport } = this;
    logExport.show();
    const rows = await logExport.loadRows(this.source(), csvRowOf('wd'));
    if (Array.isArray(rows)) await logExport.saveAndShare(temperatureHeader, rows);
  }
}

/** A level is a percentage in every unit. */
export class LevelLog extends SampleLog {
  override readonly hasOneUnit = true;

  override get valueHeader(): string {
    return '%';
  }

  protected override get isFahrenheit(): boolean {
    return false;
  }
}
