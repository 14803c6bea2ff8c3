/** The volts and amperes that a power supply has uploaded: listed, and exported where the credits cover them. */
import { Screen } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { asText } from '../../shell/backEnd/records';
import type { CreditParams } from '../kit/credits/counts';
import { LogExport, csvRowOf } from './records/LogExport';
import { createLogList, type LogParams, type LogSource, formatRecordTime } from './records/logPages';
import { LogRange } from './records/LogRange';

export class SupplyLog extends Screen<LogParams & CreditParams> {
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  readonly list = createLogList(
    this,
    () => this.source(),
    record => [formatRecordTime(record), asText(record['V']), asText(record['A'])],
  );

  protected override onOpen() {
    void this.list.getLogs();
  }

  private source(): LogSource {
    return { store: 'dianyuan', topic: 'dianyuan', mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  async daoChuShuJu() {
    const { logExport } = this;
    const source = this.source();
    if (!(await logExport.startPaidExport())) return;
    const rows = await logExport.loadRows(source, csvRowOf('V', 'A'));
    if (!Array.isArray(rows)) return;
    if (!logExport.hasCreditsFor(rows.length)) return logExport.alertTooFewCredits(() => this.buy());
    if ((await logExport.saveAndShare(['Company:velMorax', 'Date,Time,V,A'], rows)) === 'unwritten')
      alert('', t('SC1000345'));
  }

  private buy() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.navigation.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }
}
