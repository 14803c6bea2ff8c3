/** What a visit keeps of a supply's reports: the last samples for the chart, and every row for the export. */
import { watched } from '../../../navigation/Screen';
import type { ConnType } from '../../../shell/links/lanLink';
import { emptyTrace, pushData, type Quantity } from '../../../widgets/charts/live/liveTrace';
import { plainOf, type Supply } from '../../kit/readings/registers';
import { type ExportRow, exportRow } from '../exportRows';

/** The copies of one report that come over two ways are no further apart. */
const echo = 500;

export class Recording {
  readonly state = watched({ trace: emptyTrace, shown: { voltage: true, current: true } });
  /** Never copied and not watched: a day brings tens of thousands. */
  readonly daoChuData: ExportRow[] = [];
  private last?: { way: ConnType; timestamp: number; supply: Supply };

  add(supply: Supply, way: ConnType): void {
    const [voltage, current] = [plainOf(supply, 'voltage'), plainOf(supply, 'current')];
    if (voltage === undefined || current === undefined) return;
    const timestamp = Date.now();
    const { last } = this;
    this.last = { way, timestamp, supply };
    // The report that opens a new way has mostly come over the old one a moment before.
    const justBefore = last && last.way !== way && timestamp - last.timestamp < echo;
    if (justBefore && JSON.stringify(last.supply) === JSON.stringify(supply)) return;
    this.state.trace = pushData(this.state.trace, { timestamp, voltage: Number(voltage), current: Number(current) });
    this.daoChuData.push(exportRow(supply, new Date(timestamp)));
  }

  toggle(quantity: Quantity): void {
    const { shown } = this.state;
    this.state.shown = { ...shown, [quantity]: !shown[quantity] };
  }
}
