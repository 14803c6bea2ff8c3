/** What a visit keeps of a supply's reports: the last samples for the chart, and every row for the export. */
import { observableState } from '../../../navigation/Screen';
import type { ConnType } from '../../../shell/links/LanLink';
import { emptyTrace, pushData, type Quantity } from '../../../widgets/charts/live/liveTrace';
import { registerValue, type SupplyValues } from '../../kit/readings/registers';
import { type ExportRow, createExportRow } from '../exportRows';

/** The copies of one report that come over two ways are no further apart. */
const maxDuplicateDelay = 500;

export class Recording {
  readonly state = observableState({ trace: emptyTrace, visibleLines: { voltage: true, current: true } });
  /** Never copied and not watched: a day brings tens of thousands. */
  readonly daoChuData: ExportRow[] = [];
  private lastReport?: { transport: ConnType; timestamp: number; supply: SupplyValues };

  addReport(supply: SupplyValues, transport: ConnType): void {
    const [voltage, current] = [registerValue(supply, 'voltage'), registerValue(supply, 'current')];
    if (voltage === undefined || current === undefined) return;
    const timestamp = Date.now();
    const { lastReport } = this;
    this.lastReport = { transport, timestamp, supply };
    // The report that opens a new way has mostly come over the old one a moment before.
    const mayBeDuplicate =
      lastReport && lastReport.transport !== transport && timestamp - lastReport.timestamp < maxDuplicateDelay;
    if (mayBeDuplicate && JSON.stringify(lastReport.supply) === JSON.stringify(supply)) return;
    this.state.trace = pushData(this.state.trace, { timestamp, voltage: Number(voltage), current: Number(current) });
    this.daoChuData.push(createExportRow(supply, new Date(timestamp)));
  }

  toggleLine(quantity: Quantity): void {
    const { visibleLines } = this.state;
    this.state.visibleLines = { ...visibleLines, [quantity]: !visibleLines[quantity] };
  }
}
