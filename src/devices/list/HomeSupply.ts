/**
 * Keeps the tile of a master up to date. It shows the "home supply": the one on the master's own display. But the
 * master also reports other supplies, while any phone shows their screens, and not every master reports a new home
 * supply.
 */
import { startStopwatch } from '../../platform/timers';
import { mqttClient } from '../../shell/links/mqtt';
import { formatFindQuery } from '../kit/link/commandTexts';
import { parseNumber } from '../kit/readings/parseNumber';
import { equalsCode, itemAt } from '../kit/readings/readings';
import { registers } from '../kit/readings/registers';

/** The values in a row of the master's list whose changes the tile shows. The first value is the supply's address. */
const rowPositions = { online: 2, alarm: 6, output: 7, setVoltage: 16, setCurrent: 17 };

/** The shortest time between two queries because of reports about other supplies, in ms. */
const minQueryInterval = 10_000;
/** How long the home supply may take to reply, in ms. */
const replyTimeout = 2000;
/** The longest time between two lists of a master that sends them regularly, in ms. */
const maxListInterval = 5000;

export class HomeSupply {
  /** The bus address. `undefined` until the master's first list. */
  private address: number | undefined;
  /** The address and the values at `rowPositions` in the master's last list. */
  private listedState = '';
  /** The addresses of other supplies that have reported since the last query for the home supply, the latest first. */
  private otherAddresses: number[] = [];
  /**
   * Whether neither the home supply nor a list has arrived since the last query for the home supply. The master may
   * have another home supply by now.
   */
  private isSilent = false;
  /** Whether the next list is the reply to a query of this class. */
  private hasQueriedList = false;
  private timeSinceList = () => Infinity;
  private timeSinceQuery = () => Infinity;

  constructor(private readonly mac: string) {}

  /**
   * Queries the status if the list contains news about the home supply. Returns whether the last status is outdated,
   * because that supply has gone offline and can't reply.
   */
  applyList(homeAddress: unknown, rows: unknown): boolean {
    const address = parseNumber(homeAddress);
    if (!(address > 0)) return false;
    this.address = address;
    this.timeSinceList = startStopwatch();
    // After the query for the list, some masters stop reporting the supply whose screen is open on a phone. A query for
    // that supply makes them go on.
    const openedAddress = this.otherAddresses.find(otherAddress => otherAddress !== address);
    if (this.hasQueriedList && openedAddress !== undefined) this.queryStatus(openedAddress);
    this.hasQueriedList = false;
    this.isSilent = false;

    const row = Array.isArray(rows) && rows.find(candidate => itemAt(candidate, 0) === address);
    const listedState = [address, ...Object.values(rowPositions).map(position => itemAt(row, position))].join();
    // The master may reply to a query with another list, so don't query after every list.
    if (listedState === this.listedState) return false;
    this.listedState = listedState;
    this.queryStatus(null);
    return equalsCode(itemAt(row, rowPositions.online), 0);
  }

  /** Returns whether a status belongs on the tile. Before the first list, any status does. */
  acceptStatus(status: unknown): boolean {
    const reportedAddress = parseNumber(itemAt(status, registers.SlaveAdd.position));
    if (!(reportedAddress > 0) || reportedAddress === this.address) {
      this.isSilent = false;
      return true;
    }
    if (this.timeSinceQuery() >= minQueryInterval) this.query();
    this.otherAddresses.unshift(reportedAddress);
    return this.address === undefined;
  }

  /** Queries the home supply. If it doesn't reply, `queryListIfSilent` queries the master's list. */
  query(): void {
    this.timeSinceQuery = startStopwatch();
    this.otherAddresses = [];
    this.isSilent = true;
    this.queryStatus(null);
  }

  /**
   * Call this regularly. Queries the master's list if the home supply hasn't replied, unless the list arrives anyway.
   */
  queryListIfSilent(): void {
    if (!this.isSilent || this.timeSinceQuery() < replyTimeout || this.timeSinceList() < maxListInterval) return;
    this.isSilent = false;
    this.hasQueriedList = true;
    mqttClient.publish(`APPWT${this.mac}`, '{"method":"devlist","param":[0]}');
  }

  /** With `null`, queries the home supply. */
  private queryStatus(address: number | null): void {
    mqttClient.publish(`APPWT${this.mac}`, formatFindQuery(address));
  }
}
