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
  private readonly others = new Set<unknown>();
  /** The address that the page has given the supply, until that is heard there or has stayed where it was. */
  private next?: number;
  private sinceMove = stopwatch();
  /** Own reports since then. */
  private answers = 0;
  /** Since the supply was heard or asked. */
  private silence = stopwatch();

  constructor(
    private addr: number | null,
    /** A master's list knows the address. A record may keep one that its supply no longer has. */
    private isSure: boolean,
    private readonly ask: () => void,
  ) {}

  /** No master moves one to where another is. */
  moves(to: number): void {
    this.next = this.others.has(to) ? undefined : to;
    this.sinceMove = stopwatch();
    this.answers = 0;
  }

  /** What is opened now would miss the supply. The new rate is answered first; who then still speaks from the old address stays. */
  get isMoving(): boolean {
    return this.addr !== null && this.next !== undefined && this.next !== this.addr && this.answers < 2;
  }

  /** Where only others are heard, the supply is asked. */
  has({ method, param }: Report): boolean {
    const { SlaveAdd } = readSupply(param);
    if (SlaveAdd && SlaveAdd === this.next) this.addr &&= SlaveAdd;
    this.isSure ||= SlaveAdd === this.addr;
    const isOther = this.isSure && Boolean(SlaveAdd) && SlaveAdd !== this.addr;
    if (isOther) this.others.add(SlaveAdd);
    else if (this.sinceMove() > mostSilence) this.next = undefined;
    const isOwn = method === 'pw_return' && (this.addr === null || !isOther);
    const isMissed = !isOwn && this.addr !== null && this.silence() > mostSilence;
    if (isOwn) this.answers++;
    if (isOwn || isMissed) this.silence = stopwatch();
    if (isMissed) this.ask();
    return isOwn;
  }
}
