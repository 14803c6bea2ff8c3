/** A screen's line to a device that can be reached over the broker, Bluetooth and the LAN. It finds its way by itself. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { stopwatch } from '../../../platform/timers';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { type ConnType, type LanEndpoint, LanLink } from '../../../shell/links/LanLink';
import { sendOverOtherTransport } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { DeviceLink, type DeviceLinkOptions, presenceHandler } from './DeviceLink';
import { type ConnStat, BluetoothConnector } from './BluetoothConnector';

interface Family {
  /** When the broker's reports count. */
  acceptsBrokerReports: (link: MultiTransportLink) => boolean;
  /** The device's LAN address is such a report too; otherwise it is always read. */
  filtersLanAddress?: true;
  firstWrite: string;
}

/** In ms. */
const maxBrokerDelay = 3000;

const families = {
  power: {
    acceptsBrokerReports: link => link.connType === 1,
    filtersLanAddress: true,
    firstWrite: '{"method":"AutoRsp","param":1}',
  },
  group: {
    acceptsBrokerReports: link => !link.lan.udpIsConnect && !link.hasRecentDirectCommand,
    firstWrite: '{"method":"AutoRsp","add":255,"param":1}',
  },
  pwm: {
    acceptsBrokerReports: link => !link.hasRecentDirectCommand || link.needsData,
    firstWrite: '{"method":"AutoRsp","add":255,"param":1}',
  },
} satisfies Record<string, Family>;

/** A link as it was when a page opened above its screen. */
export interface LinkRouteParams extends LanEndpoint {
  connType: ConnType;
  connStat: ConnStat;
}

export interface MultiTransportLinkOptions extends Pick<
  DeviceLinkOptions,
  'connectQjMqtt' | 'needsData' | 'reconnectOn'
> {
  macAddress: string;
  /** The bus address of a supply behind a master. */
  addr?: () => number | null;
  /** A page that takes the link of the screen beneath over starts from these, and learns no other LAN address. */
  from?: Partial<LinkRouteParams>;
  /** What the device says on "PROWT", in a notification or in a datagram, where that way counts. */
  onReport: (report: Report, transport: ConnType) => void;
  /** The broker's other topics, in full. */
  reportHandlers?: Record<string, (report: Report) => void>;
  /** Notifications are on. What it starts with `nearby.link.later` ends with that Bluetooth link. */
  onBluetoothSubscribed?: () => void;
  onTransportChange?: (to: ConnType, from: ConnType) => void;
}

export class MultiTransportLink {
  private readonly state = observableState<{ connType: ConnType }>({ connType: 1 });
  readonly broker: DeviceLink;
  readonly bluetooth: BluetoothConnector;
  readonly lan: LanLink;
  private isClosed = false;
  /** In ms since a text went out directly. */
  private timeSinceDirectCommand = () => Infinity;

  constructor(
    private readonly screen: Screen,
    name: keyof typeof families,
    private readonly options: MultiTransportLinkOptions,
  ) {
    const family: Family = families[name];
    const { macAddress, addr, connectQjMqtt, needsData, reconnectOn, onReport, onBluetoothSubscribed } = options;
    const ifAccepted = (handler: (report: Report) => void) => (report: Report) =>
      family.acceptsBrokerReports(this) && handler(report);
    const returnPort = (report: Report) => options.from || this.lan.returnPort(report);
    this.broker = new DeviceLink(screen, {
      connectQjMqtt,
      needsData,
      reconnectOn,
      reportHandlers: {
        ...presenceHandler(macAddress),
        ...Object.fromEntries(
          Object.entries(options.reportHandlers ?? {}).map(([topic, handler]) => [topic, ifAccepted(handler)]),
        ),
        [`PROWT${macAddress}`]: ifAccepted(report => onReport(report, 1)),
        [`returnport${macAddress}`]: family.filtersLanAddress ? ifAccepted(returnPort) : returnPort,
      },
    });
    this.bluetooth = new BluetoothConnector(screen, {
      macAddress,
      firstWrite: family.firstWrite,
      onVerified: () => this.changeConnType(2),
      onDisconnected: () => this.changeConnType(1),
      onReport: report => this.connType === 2 && onReport(report, 2),
      onBluetoothSubscribed,
    });
    this.lan = new LanLink(name, {
      macAddress,
      addr,
      connectQjMqtt,
      onStatus: report => onReport(report, 3),
      transport: this,
    });
  }

  /** The way that commands take now. A view that reads it is drawn again when it changes. */
  get connType(): ConnType {
    return this.state.connType;
  }

  /** What the broker says now may be about the order before, and older than the device's own answer. */
  get hasRecentDirectCommand(): boolean {
    return this.connType !== 1 && this.timeSinceDirectCommand() < maxBrokerDelay;
  }

  /** The page has not been told yet what only the broker is asked for. */
  get needsData(): boolean {
    return Boolean(this.options.needsData?.());
  }

  readonly changeConnType = (to: ConnType): void => {
    const from = this.connType;
    if (to === from || this.isClosed) return;
    this.state.connType = to;
    sendOverOtherTransport(this);
    this.options.onTransportChange?.(to, from);
  };

  open(): void {
    this.screen.addCleanup(() => this.close());
    const { from } = this.options;
    if (from) this.startFrom(from);
    // The link that is in use can take a write at once; a look would only begin it anew.
    if (this.connType === 2) void this.bluetooth.joinLink(true);
    else this.scanBluetoothSoon();
    this.screen.runEvery(5000, () => this.connType === 1 && void this.bluetooth.scan());
    this.broker.open();
    this.lan.open();
  }

  private startFrom({ connType = 1, connStat = 2, ...endpoint }: Partial<LinkRouteParams>): void {
    this.bluetooth.state.connStat = connStat;
    if (connType === 2) this.changeConnType(2);
    this.lan.startFrom(endpoint, connType === 3);
  }

  /** One look over Bluetooth, whatever the way in use. With `lan.open` it takes the link back from a page that has closed. */
  scanBluetoothSoon(): void {
    this.screen.runAfter(500, () => void this.bluetooth.scan());
  }

  /** At once over Bluetooth and the LAN; over the broker as `DeviceLink.command` has it. `act` sends with `send`. */
  command(action: () => void, actionAfterReconnect = action): void {
    if (this.connType === 1) this.broker.command(action, actionAfterReconnect, this);
    else action();
  }

  /** One text over the way in use. Tells whether it left; nobody learns whether it arrived. */
  send(text: string): boolean {
    if (this.connType === 1) return this.broker.publish(`APPWT${this.options.macAddress}`, text);
    this.timeSinceDirectCommand = stopwatch();
    if (this.connType === 2) void this.bluetooth.link.write(text);
    else this.lan.sendUdpMessage(text);
    return true;
  }

  /** Route parameters for a page above. */
  toRouteParams() {
    return { ...this.lan.toRouteParams(), connStat: this.bluetooth.state.connStat };
  }

  /** The end of the screen does this too. A screen calls it first where its closing event makes another take the link. */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    // For what is still to be said.
    this.state.connType = 1;
    this.lan.close();
    const knownId = BleModuleDianYuan.deviceMap.get(this.bluetooth.bluetoothName);
    const linkedId = this.bluetooth.link.id;
    this.bluetooth.link.close();
    // A page above may have made a link that this screen never took over.
    if (knownId !== undefined && knownId !== linkedId) BleModuleDianYuan.manager.cancel(knownId).catch(() => undefined);
  }
}
