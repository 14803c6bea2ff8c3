/** The temperatures, humidities or levels that a device has uploaded: listed, charted and exported. */
import { Screen, watched } from '../../navigation/Screen';
import { joined, t } from '../../shell/i18n';
import { maybeNumber } from '../../shell/backEnd/records';
import { rawOf, scaled } from '../kit/readings/decimals';
import { unitSign } from '../kit/readings/degrees';
import { LogExport, lineOf, temperatureHead } from './records/LogExport';
import { logList, type LogParams, type LogSource, timeOf } from './records/logPages';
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
  readonly state = watched({ wenDuDianWei: this.params.wenDuDanWei });
  readonly range = new LogRange(this);
  readonly run = new LogExport(this);
  readonly list = logList<Sample>(
    this,
    () => this.source(),
    record => ({ time: timeOf(record), label: timeOf(record, 'yyyy/M/d hh:mm:ss'), wd: maybeNumber(record['wd']) }),
  );

  protected override open() {
    void this.list.getLogs();
  }

  private source(): LogSource {
    const topic = this.state.wenDuDianWei === '%' ? 'SD' : 'WSD';
    return { store: 'wenshidu', topic, mac: this.params.macAddress ?? '', ...this.range.seconds };
  }

  get valueHead(): string {
    const sign = unitSign(this.state.wenDuDianWei, '℉', '%');
    return joined(t(sign === '%' ? '湿度' : 'WENDURIZHI温度'), sign);
  }

  protected get inFahrenheit(): boolean {
    return this.state.wenDuDianWei === 'F';
  }

  cellOf({ wd }: Sample): string {
    const millionths = rawOf(wd, 6);
    if (millionths === undefined) return '--';
    return String(this.inFahrenheit ? Number(scaled(millionths * 18 + 320e6, 7, 1)) : wd);
  }

  /** "%" never comes back. */
  switchUnit() {
    this.state.wenDuDianWei = this.state.wenDuDianWei === 'C' ? 'F' : 'C';
    this.list.reload();
  }

  /** Never asks for credits, and says nothing of a failure. */
  async daoChuShuJu() {
    const { run } = this;
    run.show();
    const rows = await run.gather(this.source(), lineOf('wd'));
    if (Array.isArray(rows)) await run.deliver(temperatureHead, rows);
  }
}

/** A level is a percentage in every unit. */
export class LevelLog extends SampleLog {
  override readonly hasOneUnit = true;

  override get valueHead(): string {
    return '%';
  }

  protected override get inFahrenheit(): boolean {
    return false;
  }
}
