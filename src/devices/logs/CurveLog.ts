/** A log that shows all temperatures of a time range as a colored curve, and exports them. */
import { Screen, observableState } from '../../navigation/Screen';
import { asOptionalNumber } from '../../shell/backEnd/records';
import type { ChartOption } from '../../widgets/charts/ChartWebView';
import type { LogRecord } from '../kit/history/cloudLog';
import { createColoredChart } from './records/chartOptions';
import { LogExport, createCsvRowParser, temperatureHeader } from './records/LogExport';
import { type LogParams, type LogFilter, formatRecordTime } from './records/createLogList';
import { LogRange } from './records/LogRange';

/** The user needs at least this many credits for an export, even if the time range has no records. */
const minExportCredits = 100;

export class CurveLog extends Screen<LogParams> {
  readonly state = observableState({ chartOption: {} as ChartOption });
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  /** The number of queries so far. Only the result of the latest query is shown. */
  private queryCount = 0;

  protected override onOpen() {
    void this.chaXunShuJu();
    void this.logExport.getCurUserLogSurplusCount();
  }

  private createFilter(): LogFilter {
    return { store: 'wenshidu', topic: 'WSD', mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  /** Loads the temperatures and shows their curve. The line with the number of loaded records stays visible. */
  async chaXunShuJu() {
    const queryNumber = ++this.queryCount;
    const isLatestQuery = () => queryNumber === this.queryCount;
    this.logExport.showProgress();
    const parsePoint = (record: LogRecord) => ({
      label: formatRecordTime(record, 'M/d hh:mm'),
      time: asOptionalNumber(record['__time__']),
      value: asOptionalNumber(record['wd']),
    });
    const newestFirst = await this.logExport.loadRows(this.createFilter(), parsePoint, isLatestQuery);
    if (newestFirst) this.state.chartOption = createColoredChart(newestFirst.reverse());
  }

  /** Exports the temperatures. */
  async daoChuShuJu() {
    const { logExport } = this;
    const filter = this.createFilter();
    const buyCredits = () => this.navigation.navigate('SheBeiCaoZuoAliSlsPinCiScreen', { macAddress: filter.mac });
    if (!(await logExport.startPaidExport())) return;
    if (!logExport.hasCreditsFor(minExportCredits)) return logExport.alertTooFewCredits(buyCredits);
    const rows = await logExport.loadRows(filter, createCsvRowParser('wd'));
    if (!rows) return;
    if (!logExport.hasCreditsFor(rows.length)) return logExport.alertTooFewCredits(buyCredits);
    const isDeducted = await logExport.saveAndShare(temperatureHeader, rows);
    if (isDeducted) await logExport.getCurUserLogSurplusCount();
  }
}
