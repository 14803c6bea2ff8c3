/**
 * Which reports are a supply's own. A master has one voice for all its slaves: it tells the status of the one that was named
 * last, and every phone hears that, whichever of them has named it.
 */
import { stopwatch } from '../../../platform/timers';
import type { Report } from '../../../shell/links/report';
import { readSupply } from '../../kit/readings/registers';

/** In ms. A master lets less time pass between two reports. */
const maxSilence = 5000;

export class OwnReportFilter {
  private readonly otherAddresses = new Set<unknown>();
  /** The address that the page has given the supply, until that is heard there or has stayed where it was. */
  private newAddress?: number;
  private timeSinceAddressChange = stopwatch();
  /** Own reports since then. */
  private ownReportCount = 0;
  /** Since the supply was heard or asked. */
  private timeSinceContact = stopwatch();

  constructor(
    private addr: number | null,
    /** A master's list knows the address. A record may keep one that its supply no longer has. */
    private isAddressCertain: boolean,
    private readonly query: () => void,
  ) {}

  /** No master moves one to where another is. */
  expectAddress(newAddress: number): void {
    this.newAddress = this.otherAddresses.has(newAddress) ? undefined : newAddress;
    this.timeSinceAddressChange = stopwatch();
    this.ownReportCount = 0;
  }

  /** What is opened now would miss the supply. The new rate is answered first; who then still speaks from the old address stays. */
  get isChangingAddress(): boolean {
    return (
      this.addr !== null && this.newAddress !== undefined && this.newAddress !== this.addr && this.ownReportCount < 2
    );
  }

  /** Where only others are heard, the supply is asked. */
  acceptReport({ method, param }: Report): boolean {
    const { SlaveAdd } = readSupply(param);
    if (SlaveAdd && SlaveAdd === this.newAddress) this.addr &&= SlaveAdd;
    this.isAddressCertain ||= SlaveAdd === this.addr;
    const isFromOther = this.isAddressCertain && Boolean(SlaveAdd) && SlaveAdd !== this.addr;
    if (isFromOther) this.otherAddresses.add(SlaveAdd);
    else if (this.timeSinceAddressChange() > maxSilence) this.newAddress = undefined;
    const isOwn = method === 'pw_return' && (this.addr === null || !isFromOther);
    const isOverdue = !isOwn && this.addr !== null && this.timeSinceContact() > maxSilence;
    if (isOwn) this.ownReportCount++;
    if (isOwn || isOverdue) this.timeSinceContact = stopwatch();
    if (isOverdue) this.query();
    return isOwn;
  }
}
