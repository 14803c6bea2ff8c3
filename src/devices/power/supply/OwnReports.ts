/**
 * Which reports are a supply's own. A master has one voice for all its slaves: it tells the status of the one that was named
 * last, and every phone hears that, whichever of them has named it.
 */
import { stopwatch } from '../../../platform/waiting';
import type { Report } from '../../../shell/links/report';
import { readSupply } from '../../kit/readings/registers';

/** In ms. A master lets less time pass between two reports. */
const mostSilence = 5000;

export class OwnReports {
  private readonly addresses: Set<unknown>;
  /** Since the supply was heard or asked. */
  private silence = stopwatch();

  constructor(
    private readonly addr: number | null,
    /** A master's list knows the address. A record may keep one that its supply no longer has. */
    private isSure: boolean,
    private readonly ask: () => void,
  ) {
    this.addresses = new Set([addr]);
  }

  /** The page gives the supply another address, and the next reports may bear either. */
  moves(to: number): void {
    this.addresses.add(to);
  }

  /** Where only others are heard, the supply is asked. */
  has({ method, param }: Report): boolean {
    const { SlaveAdd } = readSupply(param);
    this.isSure ||= this.addresses.has(SlaveAdd);
    const isOther = this.isSure && Boolean(SlaveAdd) && !this.addresses.has(SlaveAdd);
    const isOwn = method === 'pw_return' && (this.addr === null || !isOther);
    const isMissed = !isOwn && this.addr !== null && this.silence() > mostSilence;
    if (isOwn || isMissed) this.silence = stopwatch();
    if (isMissed) this.ask();
    return isOwn;
  }
}
