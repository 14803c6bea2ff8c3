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
  /** The time in Unix seconds. */
  seconds: number | undefined;
  /** The temperature in °C, or the humidity or level in percent. */
  wd: number | undefined;
}

interface SampleLogParams extends LogParams {
  /** The temperature unit: "C", "F", or "%" for humidity. `undefined` if the device has not reported it yet. */
  wenDuDanWei?: string;
}

export class SampleLog extends Screen<SampleLogParams> {
  readonly state = observableState({
    /** The unit that is shown: "C", "F" or "%". */
    wenDuDianWei: this.params.wenDuDanWei ?? 'C',
  });
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  readonly list = createLogList<Sample>(this, {
    createFilter: () => this.createFilter(),
    parseRecord: record => ({
      time: formatRecordTime(record),
      label: formatRecordTime(record, 'yyyy/M/d hh:mm:ss'),
      seconds: asOptionalNumber(record['__time__']),
      wd: asOptionalNumber(record['wd']),
    }),
    // If the unit isn't known, the device may log humidity.
    switchFilter: this.params.wenDuDanWei ? undefined : () => this.switchQuantity(),
  });

  protected override onOpen() {
    void this.list.getLogs();
  }

  /** Switches between temperature and humidity. */
  private switchQuantity(): void {
    this.state.wenDuDianWei = this.showsHumidity ? 'C' : '%';
  }

  private get showsHumidity(): boolean {
    return this.state.wenDuDianWei === '%';
  }

  /** Whether the log can only be shown in one unit. Temperatures have two. */
  get hasOneUnit(): boolean {
    return this.showsHumidity;
  }

  private createFilter(): LogFilter {
    const topic = this.showsHumidity ? 'SD' : 'WSD';
    return { store: 'wenshidu', topic, mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  get unitSign(): string {
    return unitSymbol(this.state.wenDuDianWei, { fallback: '%' });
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
    return samples
      .map(sample => ({ label: sample.label, time: sample.seconds, value: this.convertValue(sample) }))
      .reverse();
  }

  /** Switches between °C and °F. */
  switchUnit() {
    this.state.wenDuDianWei = this.state.wenDuDianWei === 'C' ? 'F' : 'C';
    this.list.reload();
  }

  /** Returns the first lines of an exported file. Temperatures are always exported in °C. */
  protected getExportHeader(topic: LogFilter['topic']): string[] {
    return topic === 'SD' ? humidityHeader : temperatureHeader;
  }

  /** Exports the log. This export doesn't check the credits. */
  async daoChuShuJu() {
    const { logExport } = this;
    const loadRows = (filter: LogFilter) => logExport.loadRows(filter, createCsvRowParser('wd'));
    let filter = this.createFilter();
    logExport.showProgress();
    let rows = await loadRows(filter);
    // If the unit isn't known, the device may log humidity. The list finds this out too, but may still be loading.
    if (rows?.length === 0 && !this.params.wenDuDanWei) {
      filter = { ...filter, topic: filter.topic === 'SD' ? 'WSD' : 'SD' };
      rows = await loadRows(filter);
    }
    if (rows) await logExport.saveAndShare(this.getExportHeader(filter.topic), rows);
  }
}

/** The log of a level controller. Levels are always in percent, whatever unit the device reports. */
export class LevelLog extends SampleLog {
  override get hasOneUnit(): boolean {
    return true;
  }

  override get unitSign(): string {
    return '%';
  }

  override get valueHeader(): string {
    return this.unitSign;
  }

  protected override get isFahrenheit(): boolean {
    return false;
  }

  protected override getExportHeader(): string[] {
    return levelHeader;
  }
}
