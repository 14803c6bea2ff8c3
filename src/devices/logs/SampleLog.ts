/** The log of the temperatures, humidities or levels that a device has uploaded, with a chart and an export. */
import { Screen, observableState } from '../../navigation/Screen';
import { joinTexts, t } from '../../shell/i18n';
import { asOptionalNumber } from '../../shell/backEnd/records';
import { toRawNumber, shiftAndRound } from '../kit/readings/decimals';
import { unitSymbol } from '../kit/readings/temperatureUnits';
import type { ChartPoint } from './records/chartOptions';
import { LogExport, createCsvRowParser, humidityHeader, levelHeader, temperatureHeader } from './records/LogExport';
import { createLogList, type LogParams, type LogFilter, formatRecordTime } from './records/createLogList';
import { LogRange } from './records/LogRange';

export interface Sample {
  time: string;
  /** The time, as the chart shows it. */
  label: string;
  /** The temperature in °C, or the humidity or level in percent. */
  wd: number | undefined;
}

interface SampleLogParams extends LogParams {
  /** The temperature unit: "C", "F", or "%" for humidity. */
  wenDuDanWei: string;
  /** Whether `wenDuDanWei` is a guess, because the device has not reported its unit yet. */
  isUnitGuessed?: boolean;
}

export class SampleLog extends Screen<SampleLogParams> {
  /** Whether the user can't change the unit. A hygrostat logs only humidity. */
  readonly hasOneUnit: boolean = this.params.wenDuDanWei === '%' && !this.params.isUnitGuessed;
  readonly state = observableState({
    /** The unit that is shown: "C", "F" or "%". `undefined` if the route parameter is missing. */
    wenDuDianWei: this.params.wenDuDanWei,
  });
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  readonly list = createLogList<Sample>(
    this,
    () => this.createFilter(),
    record => ({
      time: formatRecordTime(record),
      label: formatRecordTime(record, 'yyyy/M/d hh:mm:ss'),
      wd: asOptionalNumber(record['wd']),
    }),
  );

  protected override onOpen() {
    void this.list.getLogs();
  }

  private get showsHumidity(): boolean {
    return this.state.wenDuDianWei === '%';
  }

  private createFilter(): LogFilter {
    const topic = this.showsHumidity ? 'SD' : 'WSD';
    return { store: 'wenshidu', topic, mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  get unitSign(): string {
    return unitSymbol(this.state.wenDuDianWei, '℉', '%');
  }

  get valueHeader(): string {
    return joinTexts(t(this.unitSign === '%' ? '湿度' : 'WENDURIZHI温度'), this.unitSign);
  }

  protected get isFahrenheit(): boolean {
    return this.state.wenDuDianWei === 'F';
  }

  /** Converts a logged value to the unit that is shown. */
  private convertValue({ wd }: Sample): number | undefined {
    const valueInMillionths = toRawNumber(wd, 6);
    if (valueInMillionths === undefined || !this.isFahrenheit) return wd;
    // 1.8 times the value, plus 32. Whole numbers avoid floating-point errors.
    const fahrenheitInTenMillionths = valueInMillionths * 18 + 320e6;
    return Number(shiftAndRound(fahrenheitInTenMillionths, 7, 1));
  }

  formatValue(sample: Sample): string {
    return String(this.convertValue(sample) ?? '--');
  }

  /** The list begins with the newest sample, but the chart with the oldest. */
  createChartPoints(samples: readonly Sample[]): ChartPoint[] {
    return samples.map(sample => ({ label: sample.label, value: this.convertValue(sample) })).reverse();
  }

  /** Switches between °C and °F. If the unit was "%", switches to °C, and the user can't return to "%". */
  switchUnit() {
    this.state.wenDuDianWei = this.state.wenDuDianWei === 'C' ? 'F' : 'C';
    this.list.reload();
  }

  /** The first lines of an exported file. Temperatures are always exported in °C. */
  protected get exportHeader(): string[] {
    return this.showsHumidity ? humidityHeader : temperatureHeader;
  }

  /** Exports the log. This export doesn't check the credits. */
  async daoChuShuJu() {
    // The user can change the unit while the rows are loading.
    const { logExport, exportHeader } = this;
    logExport.showProgress();
    const rows = await logExport.loadRows(this.createFilter(), createCsvRowParser('wd'));
    if (rows) await logExport.saveAndShare(exportHeader, rows);
  }
}

/** The log of a level controller. Levels are always in percent, whatever unit the device reports. */
export class LevelLog extends SampleLog {
  override readonly hasOneUnit = true;

  override get unitSign(): string {
    return '%';
  }

  override get valueHeader(): string {
    return this.unitSign;
  }

  protected override get isFahrenheit(): boolean {
    return false;
  }

  protected override get exportHeader(): string[] {
    return levelHeader;
  }
}
