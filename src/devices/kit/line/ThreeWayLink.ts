/** A screen's line to a device that can be reached over the broker, Bluetooth and the LAN. It finds its way by itself. */
import { type Screen, watched } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/waiting';
import { BleModuleDianYuan } from '../../../shell/links/ble';
import { type ConnType, type LanEndpoint, LanLink } from '../../../shell/links/lanLink';
import { sendAnotherWay } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { DeviceLink, type LinkPlan, presenceOf } from './DeviceLink';
import { type ConnStat, NearbyModule } from './NearbyModule';

interface Family {
  /** When the broker's reports count. */
  brokerCounts: (link: ThreeWayLink) => boolean;
  /** The device's LAN address is such a report too; otherwise it is always read. */
  gatesPort?: true;
  firstWrite: string;
}

/** In ms. */
const brokerLags = 3000;

const families = {
  power: { brokerCounts: link => link.connType === 1, gatesPort: true, firstWrite: '{"method":"AutoRsp","param":1}' },
  group: {
    brokerCounts: link => !link.lan.udpIsConnect && !link.isAnsweredDirectly,
    firstWrite: '{"method":"AutoRsp","add":255,"param":1}',
  },
  pwm: {
    brokerCounts: link => !link.isAnsweredDirectly || link.isLacking,
    firstWrite: '{"method":"AutoRsp","add":255,"param":1}',
  },
} satisfies Record<string, Family>;

/** A link as it was when a page opened above its screen. */
export interface HandedOver extends LanEndpoint {
  connType: ConnType;
  connStat: ConnStat;
}

export interface ThreeWayPlan extends Pick<LinkPlan, 'connectQjMqtt' | 'lacks' | 'renewOn'> {
  macAddress: string;
  /** The bus address of a supply behind a master. */
  addr?: () => number | null;
  /** A page that takes the link of the screen beneath over starts from these, and learns no other LAN address. */
  from?: Partial<HandedOver>;
  /** What the device says on "PROWT", in a notification or in a datagram, where that way counts. */
  reported: (report: Report, way: ConnType) => void;
  /** The broker's other topics, in full. */
  reports?: Record<string, (report: Report) => void>;
  /** Notifications are on. What it starts with `nearby.link.later` ends with that Bluetooth link. */
  subscribed?: () => void;
  changed?: (to: ConnType, from: ConnType) => void;
}

export class ThreeWayLink {
  private readonly state = watched<{ connType: ConnType }>({ connType: 1 });
  readonly broker: DeviceLink;
  readonly nearby: NearbyModule;
  readonly lan: LanLink;
  private closed = false;
  /** In ms since a text went out directly. */
  private sinceDirect = () => Infinity;

  constructor(
    private readonly screen: Screen,
    name: keyof typeof families,
    private readonly plan: ThreeWayPlan,
  ) {
    const family: Family = families[name];
    const { macAddress, addr, connectQjMqtt, lacks, renewOn, reported, subscribed } = plan;
    const gated = (take: (report: Report) => void) => (report: Report) => family.brokerCounts(this) && take(report);
    const returnPort = (report: Report) => plan.from || this.lan.returnPort(report);
    this.broker = new DeviceLink(screen, {
      connectQjMqtt,
      lacks,
      renewOn,
      reports: {
        ...presenceOf(macAddress),
        ...Object.fromEntries(Object.entries(plan.reports ?? {}).map(([topic, take]) => [topic, gated(take)])),
        [`PROWT${macAddress}`]: gated(report => reported(report, 1)),
        [`returnport${macAddress}`]: family.gatesPort ? gated(returnPort) : returnPort,
      },
    });
    this.nearby = new NearbyModule(screen, {
      macAddress,
      firstWrite: family.firstWrite,
      proven: () => this.changeConnType(2),
      unlinked: () => this.changeConnType(1),
      heard: report => this.connType === 2 && reported(report, 2),
      subscribed,
    });
    this.lan = new LanLink(name, {
      macAddress,
      addr,
      connectQjMqtt,
      reported: report => reported(report, 3),
      transport: this,
    });
  }

  /** The way that commands take now. A view that reads it is drawn again when it changes. */
  get connType(): ConnType {
    return this.state.connType;
  }

  /** What the broker says now may be about the order before, and older than the device's own answer. */
  get isAnsweredDirectly(): boolean {
    return this.connType !== 1 && this.sinceDirect() < brokerLags;
  }

  /** The page has not been told yet what only the broker is asked for. */
  get isLacking(): boolean {
    return Boolean(this.plan.lacks?.());
  }

  readonly changeConnType = (to: ConnType): void => {
    const from = this.connType;
    if (to === from || this.closed) return;
    this.state.connType = to;
    sendAnotherWay(this);
    this.plan.changed?.(to, from);
  };

  open(): void {
    this.screen.own(() => this.close());
    const { from } = this.plan;
    if (from) this.startFrom(from);
    // The link that is in use can take a write at once; a look would only begin it anew.
    if (this.connType === 2) void this.nearby.join(true);
    else this.scanSoon();
    this.screen.every(5000, () => this.connType === 1 && void this.nearby.scan());
    this.broker.open();
    this.lan.open();
  }

  private startFrom({ connType = 1, connStat = 2, ...endpoint }: Partial<HandedOver>): void {
    this.nearby.state.connStat = connStat;
    if (connType === 2) this.changeConnType(2);
    this.lan.startFrom(endpoint, connType === 3);
  }

  /** One look over Bluetooth, whatever the way in use. With `lan.open` it takes the link back from a page that has closed. */
  scanSoon(): void {
    this.screen.later(500, () => void this.nearby.scan());
  }

  /** At once over Bluetooth and the LAN; over the broker as `DeviceLink.command` has it. `act` sends with `send`. */
  command(act: () => void, again = act): void {
    if (this.connType === 1) this.broker.command(act, again, this);
    else act();
  }

  /** One text over the way in use. Tells whether it left; nobody learns whether it arrived. */
  send(text: string): boolean {
    if (this.connType === 1) return this.broker.publish(`APPWT${this.plan.macAddress}`, text);
    this.sinceDirect = stopwatch();
    if (this.connType === 2) void this.nearby.link.write(text);
    else this.lan.sendUdpMessage(text);
    return true;
  }

  /** Route parameters for a page above. */
  handOver() {
    return { ...this.lan.handOver(), connStat: this.nearby.state.connStat };
  }

  /** The end of the screen does this too. A screen calls it first where its closing event makes another take the link. */
  close(): void {
    if (this.closed) return;
    this.closed = true;
    // For what is still to be said.
    this.state.connType = 1;
    this.lan.close();
    const known = BleModuleDianYuan.deviceMap.get(this.nearby.bluetoothName);
    const own = this.nearby.link.id;
    this.nearby.link.close();
    // A page above may have made a link that this screen never took over.
    if (known !== undefined && known !== own) BleModuleDianYuan.manager.cancel(known).catch(() => undefined);
  }
}
