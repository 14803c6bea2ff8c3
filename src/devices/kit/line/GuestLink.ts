/** The line of a page that lies above a `ThreeWayLink`: it borrows that screen's way, listens beside it and closes nothing. */
import { type Screen, watched } from '../../../navigation/Screen';
import { BleModuleDianYuan } from '../../../shell/links/ble';
import { ifThisIsLost } from '../../../shell/links/early';
import { type ConnType, LanLink } from '../../../shell/links/lanLink';
import { sendAnotherWay } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { askForBluetooth } from '../phone/permissions';
import { DeviceLink, type LinkPlan, presenceOf } from './DeviceLink';
import { findText } from './texts';
import { type ConnStat, NearbyModule } from './NearbyModule';

interface Kind {
  /** Besides the broker. A page that was opened on another way sends over the broker. */
  sendsOver: readonly ConnType[];
  /** It notices when its way is gone, and can make a Bluetooth link. The others stay on the way that they opened with. */
  follows?: true;
  /** As in `LinkPlan`. */
  subscribesFirst?: true;
  /** Its texts say for which supply behind a master they are. */
  addressed?: true;
}

/** All hear the broker always, and Bluetooth when they were opened on it. */
const kinds = {
  settings: { sendsOver: [2, 3], follows: true, subscribesFirst: true, addressed: true },
  dataGroups: { sendsOver: [] },
  /** Battery, MPPT, programs. */
  sidePage: { sendsOver: [2] },
} satisfies Record<string, Kind>;

/** What `ThreeWayLink.handOver` gives, as far as a guest reads it. */
export interface GuestParams {
  macAddress: string;
  /** The supply's place on a master's bus. */
  addr?: number | null;
  connType: ConnType;
  connStat?: ConnStat;
  /** Without it a page on the LAN sends datagrams and hears none. */
  socket?: LanLink | null;
}

export interface GuestPlan
  extends Pick<LinkPlan, 'connectQjMqtt' | 'lacks'>, Partial<Pick<LinkPlan, 'reports' | 'heard'>> {
  /** Whose notifications they are, for the console. */
  tag: string;
  /** What the device says on "PROWT", in a notification or in a datagram. */
  reported: (report: Report, way: ConnType) => void;
  /** A bare list on "PROWT" or in a notification. */
  listed?: (list: unknown[]) => void;
  /** The page was opened on Bluetooth and hears it now; the broker's set-up comes after this. */
  subscribed?: () => void;
}

export class GuestLink {
  readonly broker: DeviceLink;
  private readonly kind: Kind;
  private readonly state;
  private readonly lan: LanLink | undefined;
  private readonly finder: NearbyModule | undefined;
  private hasSearched = false;

  constructor(
    private readonly screen: Screen<GuestParams>,
    kind: keyof typeof kinds,
    private readonly plan: GuestPlan,
  ) {
    const { macAddress = '', connType = 1, connStat, socket } = screen.params;
    this.kind = kinds[kind];
    this.state = watched({ connType });
    this.lan = socket ?? LanLink.holder;
    this.broker = new DeviceLink(screen, {
      ...plan,
      subscribesFirst: this.kind.subscribesFirst,
      reports: {
        ...presenceOf(macAddress),
        [`PROWT${macAddress}`]: report => plan.reported(report, 1),
        ...plan.reports,
      },
      lists: { [`PROWT${macAddress}`]: list => plan.listed?.(list) },
    });
    if (!this.kind.follows) return;
    // Before the finder's own end, which would take the link away from the screen beneath.
    screen.own(() => this.finder?.link.letGo());
    this.finder = new NearbyModule(screen, {
      macAddress,
      tag: plan.tag,
      proven: () => {
        this.state.connType = 2;
        sendAnotherWay(this);
      },
      unlinked: () => (this.state.connType === 2 || this.hasSearched) && (this.state.connType = 1),
      heard: report => this.connType === 2 && plan.reported(report, 2),
    });
    this.finder.state.connStat = connStat ?? (connType === 2 ? 3 : 2);
  }

  /** The way that the page's texts take now. */
  get connType(): ConnType {
    const { connType } = this.state;
    if (!this.kind.sendsOver.includes(connType)) return 1;
    return connType === 3 && this.lan?.handOver().connType !== 3 ? 1 : connType;
  }

  get connStat(): ConnStat | undefined {
    return this.finder?.state.connStat;
  }

  open(): void {
    const { screen, plan, finder } = this;
    const { connType, socket } = screen.params;
    if (finder) void finder.join(connType === 2);
    else if (connType === 2) {
      const hearing = BleModuleDianYuan.monitorMessages(report => plan.reported(report, 2), plan.tag, plan.listed);
      screen.own(() => hearing.remove());
    }
    if (socket && this.kind.sendsOver.includes(3)) {
      const hearing = socket.listen(report => this.connType === 3 && plan.reported(report, 3));
      screen.own(() => hearing.remove());
    }
    if (connType === 2) plan.subscribed?.();
    this.broker.open();
  }

  /** The user asks for a Bluetooth link. One that comes of it is left to the screen beneath. */
  scan(): void {
    if (!this.finder) return;
    // The screen beneath looks too, and the phone has one scan: it may be the one that finds the module.
    if (!this.hasSearched) this.screen.every(500, () => void this.finder?.adopt());
    this.hasSearched = true;
    if (!BleModuleDianYuan.deviceMap.has(this.finder.bluetoothName)) askForBluetooth();
    void this.finder.scan();
  }

  /** A page's first read: at once, or when the outage is over. Like the next two it sends with `send`. */
  whenLinked(act: () => void, how?: { lacks: () => boolean }): void {
    this.broker.whenLinked(act, { overAnotherWay: this.connType !== 1, ...how });
  }

  command(act: () => void, again = act): void {
    if (this.connType !== 1) act();
    else this.broker.command(act, again, this);
  }

  /** One text over the page's way, also after the page has closed. Tells whether it left; nobody learns whether it arrived. */
  send(text: string): boolean {
    if (!this.kind.addressed) this.nameSupply();
    return this.transmit(text);
  }

  /**
   * Goes before a text that bears no address: a master hands that to the slave that was named last, and another phone may
   * have named one since.
   */
  nameSupply(): void {
    const { addr } = this.screen.params;
    if (addr) this.transmit(findText(addr));
  }

  private transmit(text: string): boolean {
    if (this.connType === 1) return this.broker.publish(`APPWT${this.screen.params.macAddress}`, text);
    const takeBack = ifThisIsLost();
    if (this.connType === 2) BleModuleDianYuan.write(text).catch(() => takeBack?.());
    else this.lan?.sendUdpMessage(text);
    return true;
  }
}
