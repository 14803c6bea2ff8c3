/**
 * Recognises the reports of one supply behind a master. A master reports the status of the supply that was addressed
 * last. All phones receive this report, so it may be about a supply that another phone has addressed.
 */
import { startStopwatch } from '../../../platform/timers';
import type { Report } from '../../../shell/links/report';
import { parseSupplyStatus } from '../../kit/readings/registers';

/** The longest time between two reports of a master, in ms. */
const maxReportInterval = 5000;

interface OwnReportFilterOptions {
  /** The supply's address on the bus of a master, or `null` without a master. */
  addr: number | null;
  /**
   * Whether `addr` is certainly right, because it comes from a master's list. An address from a device record may be
   * outdated.
   */
  isAddressCertain: boolean;
  /** Queries the supply's status. */
  query: () => void;
}

export class OwnReportFilter {
  private addr: number | null;
  private isAddressCertain: boolean;
  private readonly query: () => void;
  /** The addresses of other supplies behind the same master. */
  private readonly otherAddresses = new Set<unknown>();
  /** The new address that the user has set. Removed again if the supply still reports the old one after a while. */
  private newAddress?: number;
  private timeSinceAddressChange = startStopwatch();
  /** The number of the supply's reports since the user set a new address. */
  private ownReportCount = 0;
  /** Returns the time since the supply's last report or the last query, in ms. */
  private timeSinceContact = startStopwatch();

  constructor({ addr, isAddressCertain, query }: OwnReportFilterOptions) {
    this.addr = addr;
    this.isAddressCertain = isAddressCertain;
    this.query = query;
  }

  private get hasMaster(): boolean {
    return this.addr !== null;
  }

  /**
   * Call this when the user sets a new address. An address that another supply already has is ignored, because the
   * master won't accept it.
   */
  expectNewAddress(newAddress: number): void {
    this.newAddress = this.otherAddresses.has(newAddress) ? undefined : newAddress;
    this.timeSinceAddressChange = startStopwatch();
    this.ownReportCount = 0;
  }

  /**
   * Whether the supply may still be moving to its new address. Keep the overlay meanwhile, because a subpage would use
   * the old address.
   *
   * The new baud rate is sent before the new address, so the first report may still contain the old address. If the
   * second report does too, the master hasn't accepted the new address.
   */
  get isChangingAddress(): boolean {
    const hasNewAddress = this.newAddress !== undefined && this.newAddress !== this.addr;
    return this.hasMaster && hasNewAddress && this.ownReportCount < 2;
  }

  /**
   * Returns whether the report is about this supply. Queries the supply if there were only reports about others for a
   * while.
   */
  acceptReport({ method, param }: Report): boolean {
    const { SlaveAdd: reportedAddress } = parseSupplyStatus(param);
    this.updateOwnAddress(reportedAddress);
    const isFromOther = this.isAddressCertain && Boolean(reportedAddress) && reportedAddress !== this.addr;
    if (isFromOther) this.otherAddresses.add(reportedAddress);
    const hadTimeToMove = this.timeSinceAddressChange() > maxReportInterval;
    if (!isFromOther && hadTimeToMove) this.newAddress = undefined;

    // Other methods don't contain a status.
    const isOwnStatus = method === 'pw_return' && (!this.hasMaster || !isFromOther);
    if (isOwnStatus) {
      this.ownReportCount++;
      this.timeSinceContact = startStopwatch();
    } else this.queryIfOverdue();
    return isOwnStatus;
  }

  private queryIfOverdue(): void {
    const isOverdue = this.hasMaster && this.timeSinceContact() > maxReportInterval;
    if (!isOverdue) return;
    this.timeSinceContact = startStopwatch();
    this.query();
  }

  /**
   * Uses the new address as soon as a supply reports it. Any report with the supply's address confirms that address.
   */
  private updateOwnAddress(reportedAddress: number | undefined): void {
    if (this.addr && reportedAddress && reportedAddress === this.newAddress) this.addr = reportedAddress;
    if (reportedAddress === this.addr) this.isAddressCertain = true;
  }
}
