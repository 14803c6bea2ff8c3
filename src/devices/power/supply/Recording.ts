/**
 * Records the reports of a supply while its screen is open: the last ones for the chart, and all of them for the data
 * export.
 */
import { observableState } from '../../../navigation/Screen';
import type { ConnType } from '../../../shell/links/LanLink';
import { emptyTrace, pushData, type Quantity } from '../../../widgets/charts/live/liveTrace';
import { getScaledValue, type SupplyValues } from '../../kit/readings/registers';
import { type ExportRow, createExportRow } from '../exportRows';

/** The longest time between the two copies of a report that arrives over two transports, in ms. */
const maxDuplicateDelay = 5000;

export class Recording {
  readonly state = observableState({ trace: emptyTrace, visibleLines: { voltage: true, current: true } });
  /**
   * The rows for the data export. They aren't observable and are never copied, because a day adds tens of thousands of
   * them.
   */
  readonly daoChuData: ExportRow[] = [];
  private lastReport?: { transport: ConnType; timestamp: number; supply: SupplyValues };

  addReport(supply: SupplyValues, transport: ConnType): void {
    const voltage = getScaledValue(supply, 'voltage');
    const current = getScaledValue(supply, 'current');
    if (voltage === undefined || current === undefined) return;
    const timestamp = Date.now();
    const previousReport = this.lastReport;
    this.lastReport = { transport, timestamp, supply };
    // After a switch to another transport, the first report usually repeats the last one from the old transport.
    const mayBeDuplicate =
      previousReport &&
      previousReport.transport !== transport &&
      timestamp - previousReport.timestamp < maxDuplicateDelay;
    if (mayBeDuplicate && JSON.stringify(previousReport.supply) === JSON.stringify(supply)) return;
    this.state.trace = pushData(this.state.trace, { timestamp, voltage: Number(voltage), current: Number(current) });
    this.daoChuData.push(createExportRow(supply, new Date(timestamp)));
  }

  toggleLine(quantity: Quantity): void {
    const { visibleLines } = this.state;
    this.state.visibleLines = { ...visibleLines, [quantity]: !visibleLines[quantity] };
  }
}
