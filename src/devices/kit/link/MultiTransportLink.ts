/** Connects a screen to its device over the broker, Bluetooth and the LAN, and chooses the transport for commands. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { startStopwatch } from '../../../platform/timers';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { type ConnType, type LanEndpoint, LanLink, transports } from '../../../shell/links/LanLink';
import { runWaitingCommands } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { wifiModuleMac } from './commandTexts';
import { BrokerLink, type BrokerLinkOptions, type SendOptions } from './BrokerLink';
import { type ConnStat, BluetoothConnector, connStats } from './BluetoothConnector';

interface Family {
  /**
   * Returns whether the link uses a report from the broker. Some families ignore these reports while commands go over
   * another transport.
   */
  acceptsBrokerReports: (link: MultiTransportLink, report: Report) => boolean;
  /**
   * Whether the LAN address that the device reports over the broker is also ignored if `acceptsBrokerReports` returns
   * `false`.
   */
  filtersLanAddress?: true;
  /** See `BluetoothConnectorOptions`. */
  firstWrite: string;
}

/** The longest delay to expect for a report over the broker, in ms. */
const maxBrokerDelay = 3000;
/** How long it may take to connect over Bluetooth or the LAN, in ms. */
const directConnectionTimeout = 10_000;
/**
 * How long the screen still counts the device as online after Bluetooth or the LAN was disconnected, in ms. Enough to
 * connect again and to receive the first report.
 */
export const directReconnectTime = 3000;

const families = {
  power: {
    // The program screens query the running program over the broker while this link uses the LAN.
    acceptsBrokerReports: (link, report) => link.connType === transports.broker || report.method === 'AiStatus',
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

/** The state of a link when it is passed to a subpage. */
export interface LinkRouteParams extends LanEndpoint {
  connType: ConnType;
  connStat: ConnStat;
  isOnlineAtBroker?: boolean;
}

export interface MultiTransportLinkOptions extends Pick<
  BrokerLinkOptions,
  'connectQjMqtt' | 'needsData' | 'refreshOn'
> {
  macAddress: string;
  /** The address of a supply on the bus of a master. */
  addr?: () => number | null;
  /**
   * The state of the previous screen's link, for a subpage that takes over this link. The subpage then ignores other
   * LAN addresses that the device reports.
   */
  inheritedLink?: Partial<LinkRouteParams>;
  /**
   * Runs for each report on "PROWT", in a Bluetooth notification or in a datagram, if reports of that transport are
   * used now.
   */
  onReport: (report: Report, transport: ConnType) => void;
  /** The handlers for reports on other topics of the broker, by full topic. */
  reportHandlers?: Record<string, (report: Report) => void>;
  /**
   * Runs when the screen has subscribed to Bluetooth notifications. Start timers with `bluetooth.link` here, so that
   * they end with the connection.
   */
  onBluetoothSubscribed?: () => void;
  onTransportChange?: (to: ConnType, from: ConnType) => void;
}

export class MultiTransportLink {
  private readonly state = observableState({
    connType: transports.broker as ConnType,
    /** Whether the device is connected to the broker. `undefined` until the broker delivers its online status. */
    isOnlineAtBroker: undefined as boolean | undefined,
    /** Whether a connection over Bluetooth or the LAN can still be expected. `false` after a timeout. */
    mayConnectDirectly: true,
    /** Whether Bluetooth or the LAN was disconnected a moment ago. It may reconnect at once. */
    wasJustDisconnected: false,
  });
  readonly broker: BrokerLink;
  readonly bluetooth: BluetoothConnector;
  readonly lan: LanLink;
  private isClosed = false;
  /** Returns the time since the app last sent a message over Bluetooth or the LAN, in ms. */
  private timeSinceDirectCommand = () => Infinity;
  private cancelDirectTimeout?: () => void;
  private cancelReconnectTime?: () => void;

  constructor(
    private readonly screen: Screen,
    familyName: keyof typeof families,
    private readonly options: MultiTransportLinkOptions,
  ) {
    const family: Family = families[familyName];
    const { macAddress, addr, connectQjMqtt, needsData, refreshOn, onReport, onBluetoothSubscribed } = options;
    // Makes a handler ignore reports from the broker while the family doesn't use them.
    const ifAccepted = (handler: (report: Report) => void) => (report: Report) => {
      if (family.acceptsBrokerReports(this, report)) handler(report);
    };
    const otherHandlers = Object.fromEntries(
      Object.entries(options.reportHandlers ?? {}).map(([topic, handler]) => [topic, ifAccepted(handler)]),
    );
    const onlineTopic = `returnisonline${wifiModuleMac(macAddress)}`;
    const handleReturnPort = (report: Report) => {
      if (!options.inheritedLink) this.lan.handleReturnPort(report);
    };
    this.broker = new BrokerLink(screen, {
      connectQjMqtt,
      needsData,
      refreshOn,
      isOnlineAtFirst: options.inheritedLink?.isOnlineAtBroker ? true : undefined,
      reportHandlers: {
        ...otherHandlers,
        [onlineTopic]: report => {
          this.state.isOnlineAtBroker = report['isOnLine'] !== false;
          otherHandlers[onlineTopic]?.(report);
        },
        [`PROWT${macAddress}`]: ifAccepted(report => onReport(report, transports.broker)),
        [`returnport${macAddress}`]: family.filtersLanAddress ? ifAccepted(handleReturnPort) : handleReturnPort,
      },
    });
    this.bluetooth = new BluetoothConnector(screen, {
      macAddress,
      firstWrite: family.firstWrite,
      onVerified: () => this.changeConnType(transports.bluetooth),
      onDisconnected: () => this.changeConnType(transports.broker),
      onReport: report => {
        if (this.connType === transports.bluetooth) onReport(report, transports.bluetooth);
      },
      onBluetoothSubscribed,
    });
    this.lan = new LanLink(familyName, {
      macAddress,
      addr,
      connectQjMqtt,
      onStatus: report => onReport(report, transports.lan),
      transport: this,
    });
  }

  /** The transport for commands. It is observable, so views that read it update when it changes. */
  get connType(): ConnType {
    return this.state.connType;
  }

  /** Whether the device is connected to the broker. `undefined` until the broker delivers its online status. */
  get isOnlineAtBroker(): boolean | undefined {
    return this.state.isOnlineAtBroker;
  }

  /**
   * Whether the device can be reached. `undefined` if the broker says that it is offline, but Bluetooth or the LAN may
   * still connect. The screen must subscribe to "returnisonline".
   */
  get isOnline(): boolean | undefined {
    const { connType, isOnlineAtBroker, mayConnectDirectly, wasJustDisconnected } = this.state;
    if (connType !== transports.broker || isOnlineAtBroker !== false || wasJustDisconnected) return true;
    return mayConnectDirectly ? undefined : false;
  }

  /** Gives Bluetooth and the LAN time to connect, before the device can count as offline. */
  private waitForDirectConnection(): void {
    this.state.mayConnectDirectly = true;
    this.cancelDirectTimeout?.();
    this.cancelDirectTimeout = this.screen.startTimeout(
      directConnectionTimeout,
      () => (this.state.mayConnectDirectly = false),
    );
  }

  /**
   * Whether a command was sent over Bluetooth or the LAN a moment ago. A report from the broker may then be older than
   * the command.
   */
  get hasRecentDirectCommand(): boolean {
    return this.connType !== transports.broker && this.timeSinceDirectCommand() < maxBrokerDelay;
  }

  /** Whether the screen still lacks data that it queries over the broker. */
  get needsData(): boolean {
    return Boolean(this.options.needsData?.());
  }

  /** Uses another transport for commands from now on. */
  readonly changeConnType = (to: ConnType): void => {
    const from = this.connType;
    if (to === from || this.isClosed) return;
    this.state.connType = to;
    if (to === transports.broker) {
      this.expectReconnect();
      if (from === transports.bluetooth) this.screen.runAfter(500, this.retryBluetooth);
    }
    runWaitingCommands(this);
    this.options.onTransportChange?.(to, from);
  };

  /** Counts the device as online for a moment longer after Bluetooth or the LAN was disconnected. */
  private expectReconnect(): void {
    this.waitForDirectConnection();
    this.state.wasJustDisconnected = true;
    // The connection may break several times in a row.
    this.cancelReconnectTime?.();
    this.cancelReconnectTime = this.screen.runAfter(
      directReconnectTime,
      () => (this.state.wasJustDisconnected = false),
    );
  }

  /** Call this when the screen opens. Starts to connect over all transports. */
  open(): void {
    this.screen.addCleanup(() => this.close());
    const { inheritedLink } = this.options;
    if (inheritedLink) this.restoreLinkState(inheritedLink);
    // If Bluetooth is in use, continue with that connection. Commands can use it at once, and a new attempt would
    // interrupt it.
    if (this.connType === transports.bluetooth) void this.bluetooth.shareConnection({ isInUse: true });
    else this.scanBluetoothSoon();
    this.screen.runEvery(5000, this.retryBluetooth);
    this.broker.open();
    this.lan.open();
  }

  private readonly retryBluetooth = () => {
    if (this.connType === transports.broker) void this.bluetooth.connectOrScan();
  };

  /** Continues with the transport and the addresses of the previous screen's link. */
  private restoreLinkState(params: Partial<LinkRouteParams>): void {
    const { connType = transports.broker, connStat = connStats.disconnected, isOnlineAtBroker, ...endpoint } = params;
    this.state.isOnlineAtBroker = isOnlineAtBroker;
    this.bluetooth.state.connStat = connStat;
    if (connType === transports.bluetooth) this.changeConnType(transports.bluetooth);
    this.lan.takeOverAddresses(endpoint, connType === transports.lan);
  }

  /**
   * Tries to connect over Bluetooth in half a second, whatever transport is in use. When a subpage with its own link
   * has closed, call this and `lan.open()` to take the link back.
   */
  scanBluetoothSoon(): void {
    this.waitForDirectConnection();
    this.screen.runAfter(500, () => void this.bluetooth.connectOrScan());
  }

  /** Like `BrokerLink.sendWhenConnected`, but runs `send` at once if Bluetooth or the LAN is in use. */
  sendWhenConnected(send: () => void, options?: Pick<SendOptions, 'afterWaiting'>): void {
    if (this.connType === transports.broker) this.broker.sendWhenConnected(send, { ...options, sender: this });
    else send();
  }

  /** Sends a message over the transport in use. Returns whether it was sent, not whether it arrived. */
  send(text: string): boolean {
    if (this.connType === transports.broker) return this.broker.publish(`APPWT${this.options.macAddress}`, text);
    this.timeSinceDirectCommand = startStopwatch();
    if (this.connType === transports.bluetooth) void this.bluetooth.link.write(text);
    else this.lan.sendUdpMessage(text);
    return true;
  }

  /** Route parameters for a subpage. */
  toRouteParams() {
    return { ...this.lan.toRouteParams(), connStat: this.bluetooth.state.connStat };
  }

  /**
   * Runs when the screen closes. Call it earlier if the screen emits an event that makes another screen take over the
   * connections.
   */
  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    // Messages that the screen sends while it closes go over the broker.
    this.state.connType = transports.broker;
    this.lan.close();
    const knownId = BleModuleDianYuan.deviceMap.get(this.bluetooth.bluetoothName);
    const linkedId = this.bluetooth.link.id;
    this.bluetooth.link.close();
    // A subpage may have made a connection that this screen hasn't noticed.
    if (knownId !== undefined && knownId !== linkedId)
      BleModuleDianYuan.manager.disconnect(knownId).catch(() => undefined);
  }
}
