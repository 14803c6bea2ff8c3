/** All temperatures of a range as one coloured curve, and their export. */
import { Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { asOptionalNumber } from '../../shell/backEnd/records';
import type { ChartOption } from '../../widgets/charts/ChartWebView';
import { createColouredChart } from './records/chartOptions';
import { LogExport, csvRowOf, temperatureHeader } from './records/LogExport';
import { type LogParams, type LogSource, formatRecordTime } from './records/logPages';
import { LogRange } from './records/LogRange';

/** With fewer credits not even an empty range is exported. */
const minCredits = 100;

export class CurveLog extends Screen<LogParams> {
  readonly state = observableState({ chartOption: {} as ChartOption });
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  private queryCount = 0;

  protected override onOpen() {
    void this.chaXunShuJu();
    void this.logExport.getCurUserLogSurplusCount();
  }

  private source(): LogSource {
    return { store: 'wenshidu', topic: 'WSD', mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  /** The progress line stays afterwards. */
  async chaXunShuJu() {
    const query = ++this.queryCount;
    this.logExport.show();
    const points = await this.logExport.loadRows(
      this.source(),
      record => ({ label: formatRecordTime(record, 'M/d hh:mm'), wd: asOptionalNumber(record['wd']) }),
      () => query === this.queryCount,
    );
    if (!Array.isArray(points)) return alert('', points.error);
    points.reverse();
    this.state.chartOption = createColouredChart(points);
  }

  async daoChuShuJu() {
    const { logExport } = this;
    const source = this.source();
    const buy = () => this.navigation.navigate('SheBeiCaoZuoAliSlsPinCiScreen', { macAddress: source.mac });
    if (!(await logExport.startPaidExport())) return;
    if (!logExport.hasCreditsFor(minCredits)) return logExport.alertTooFewCredits(buy);
    const rows = await logExport.loadRows(source, csvRowOf('wd'));
    if (!Array.isArray(rows)) return alert('', rows.error);
    if (!logExport.hasCreditsFor(rows.length)) return logExport.alertTooFewCredits(buy);
    if ((await logExport.saveAndShare(temperatureHeader, rows)) === 'deducted')
      await logExport.getCurUserLogSurplusCount();
  }
}
