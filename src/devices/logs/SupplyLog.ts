/** The log of the voltages and currents that a power supply has uploaded. Its export needs one credit per row. */
import { Screen } from '../../navigation/Screen';
import { asText } from '../../shell/backEnd/records';
import type { CreditParams } from '../kit/credits/creditCounts';
import { LogExport, createCsvRowParser } from './records/LogExport';
import { createLogList, type LogParams, type LogFilter, formatRecordTime } from './records/createLogList';
import { LogRange } from './records/LogRange';

/**
 * Lists the records of a time range and exports them for credits. List and export build their
 * filter with the same method, so both ask for the same device and topic. An export keeps a fixed
 * order: start, load, compare the credits with the number of rows, then save.
 */
export class SupplyLog extends Screen<LogParams & CreditParams> {
  readonly range = new LogRange(this);
  readonly logExport = new LogExport(this);
  readonly list = createLogList(this, {
    createFilter: () => this.createFilter(),
    parseRecord: record => [formatRecordTime(record), asText(record['V']), asText(record['A'])],
  });

  protected override onOpen() {
    void this.list.getLogs();
  }

  private createFilter(): LogFilter {
    return { store: 'dianyuan', topic: 'dianyuan', mac: this.params.macAddress ?? '', ...this.range.unixSeconds };
  }

  /** Exports the log. */
  async daoChuShuJu() {
    const { logExport } = this;
    // Built before the first `await`, so a range that changes during the wait doesn't alter this
    // export.
    const filter = this.createFilter();
    if (!(await logExport.startPaidExport())) return;
    const rows = await logExport.loadRows(filter, createCsvRowParser('V', 'A'));
    if (!rows) return;
    // The price is known only after loading: 250 rows need 250 credits. An empty array is truthy,
    // so zero rows get here too.
    if (!logExport.hasCreditsFor(rows.length)) return logExport.alertTooFewCredits(() => this.buyCredits());
    await logExport.saveAndShare(['Company:velMorax', 'Date,Time,V,A'], rows);
  }

  private buyCredits() {
    const { sheBeiBusinessId, productBusinessId } = this.params;
    this.navigation.navigate('SheBeiCaoZuoGouMaiPinCiScreen', { sheBeiBusinessId, productBusinessId });
  }
}
