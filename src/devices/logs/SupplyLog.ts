/** The volts and amperes that a power supply has uploaded: listed, and exported where the credits cover them. */
import { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { text } from '../../shell/backEnd/records';
import type { CreditParams } from '../kit/credits/counts';
import { LogExport, lineOf } from './records/LogExport';
import { logList, type LogParams, type LogSource, timeOf } from './records/logPages';
import { LogRange } from './records/LogRange';

export class SupplyLog extends Screen<LogParams & CreditParams> {
  readonly range = new LogRange(this);
  readonly run = new LogExport(this);
  readonly list = logList(
    this,
    () => this.source(),
    record => [timeOf(record), text(record['V']), text(record['A'])],
  );

  protected override open() {
    void this.list.getLogs();
  }

  private source(): LogSource {
    return { store: 'dianyuan', topic: 'dianyuan', mac: this.params.macAddress ?? '', ...this.range.seconds };
  }

  async daoChuShuJu() {
    const { run } = this;
    const source = this.source();
    if (!(await run.begin())) return;
    const rows = await run.gather(source, lineOf('V', 'A'));
    if (!Array.isArray(rows)) return;
    if (!run.covers(rows.length)) return run.refuse(() => this.buy());
    if ((await run.deliver(['Company:velMorax', 'Date,Time,V,A'], rows)) === 'unwritten') alert('', t('SC1000345'));
  }

  private buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.place.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }
}
