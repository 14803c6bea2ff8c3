/** All temperatures of a range as one coloured curve, and their export. */
import { Screen, watched } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { maybeNumber } from '../../shell/backEnd/records';
import type { ChartOption } from '../../widgets/charts/ChartWebView';
import { colouredCurve } from './records/chartOptions';
import { LogExport, lineOf, temperatureHead } from './records/LogExport';
import { type LogParams, type LogSource, timeOf } from './records/logPages';
import { LogRange } from './records/LogRange';

/** With fewer credits not even an empty range is exported. */
const leastCredits = 100;

export class CurveLog extends Screen<LogParams> {
  readonly state = watched({ chartOption: {} as ChartOption });
  readonly range = new LogRange(this);
  readonly run = new LogExport(this);
  private queries = 0;

  protected override open() {
    void this.chaXunShuJu();
    void this.run.getCurUserLogSurplusCount();
  }

  private source(): LogSource {
    return { store: 'wenshidu', topic: 'WSD', mac: this.params.macAddress ?? '', ...this.range.seconds };
  }

  /** The progress line stays afterwards. */
  async chaXunShuJu() {
    const query = ++this.queries;
    this.run.show();
    const points = await this.run.gather(
      this.source(),
      record => ({ label: timeOf(record, 'M/d hh:mm'), wd: maybeNumber(record['wd']) }),
      () => query === this.queries,
    );
    if (!Array.isArray(points)) return alert('', points.error);
    points.reverse();
    this.state.chartOption = colouredCurve(points);
  }

  async daoChuShuJu() {
    const { run } = this;
    const source = this.source();
    const buy = () => this.place.navigate('SheBeiCaoZuoAliSlsPinCiScreen', { macAddress: source.mac });
    if (!(await run.begin())) return;
    if (!run.covers(leastCredits)) return run.refuse(buy);
    const rows = await run.gather(source, lineOf('wd'));
    if (!Array.isArray(rows)) return alert('', rows.error);
    if (!run.covers(rows.length)) return run.refuse(buy);
    if ((await run.deliver(temperatureHead, rows)) === 'deducted') await run.getCurUserLogSurplusCount();
  }
}
