/**
 * Connects a subpage to its device through the `MultiTransportLink` of the previous screen. Uses the transport of that
 * link, receives the device's reports too, and never closes the connections of that link.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { getRollbackOfCurrentCommand } from '../../../shell/links/optimisticUpdates';
import { type ConnType, LanLink, transports } from '../../../shell/links/LanLink';
import { runWaitingCommands } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { promptForBluetoothPermission } from '../phone/permissions';
import { BrokerLink, type BrokerLinkOptions, type SendOptions } from './BrokerLink';
import { directReconnectTime } from './MultiTransportLink';
import { formatFindQuery, wifiModuleMac } from './commandTexts';
import { type ConnStat, BluetoothConnector, connStats } from './BluetoothConnector';

interface SubpageKind {
  /**
   * The transports that commands can use besides the broker. If the previous screen uses another transport, the
   * commands of the subpage go over the broker.
   */
  commandTransports: readonly ConnType[];
  /**
   * Whether the subpage can connect over Bluetooth by itself. Other subpages only use the connection of the previous
   * screen, if Bluetooth was in use when they opened.
   */
  tracksConnection?: true;
  /** See `BrokerLinkOptions`. */
  subscribesFirst?: true;
  /** Whether the messages of the subpage contain the bus address of the supply. */
  hasAddressInTexts?: true;
}

/**
 * The kinds of subpages. All of them receive reports over the broker, and also over Bluetooth if it was in use when
 * they opened.
 */
const subpageKinds = {
  settings: {
    commandTransports: [transports.bluetooth, transports.lan],
    tracksConnection: true,
    subscribesFirst: true,
    hasAddressInTexts: true,
  },
  dataGroups: { commandTransports: [] },
  /** Battery, MPPT and programs. */
  sidePage: { commandTransports: [transports.bluetooth] },
} satisfies Record<string, SubpageKind>;

/** The route parameters that describe the device, and the link of the previous screen. */
export interface SubpageParams {
  macAddress: string;
  /** The supply's address on the bus of a master. */
  addr?: number | null;
  connType: ConnType;
  connStat?: ConnStat;
  /** Whether the device is connected to the broker. `true` by default. */
  isOnlineAtBroker?: boolean;
  /**
   * The LAN connection of the previous screen. Without it, a subpage that uses the LAN can send datagrams, but not
   * receive any.
   */
  socket?: LanLink | null;
}

export interface SubpageLinkOptions
  extends
    Pick<BrokerLinkOptions, 'connectQjMqtt' | 'needsData'>,
    Partial<Pick<BrokerLinkOptions, 'reportHandlers' | 'onMessage'>> {
  /** Names the Bluetooth subscription in console messages. */
  tag: string;
  /** Runs for each report on "PROWT", in a Bluetooth notification or in a datagram. */
  onReport: (report: Report, transport: ConnType) => void;
  /**
   * Runs when the device can no longer be reached, neither over the broker nor over another transport of the subpage.
   */
  onOffline?: () => void;
  /** Runs for each message on "PROWT" or in a notification that is a list. */
  onList?: (list: unknown[]) => void;
  /**
   * Runs if Bluetooth was in use when the subpage opened, as soon as the subpage receives notifications, and before
   * `connectQjMqtt`.
   */
  onBluetoothSubscribed?: () => void;
}

export class SubpageLink {
  readonly broker: BrokerLink;
  private readonly kind: SubpageKind;
  private readonly state;
  private readonly lan: LanLink | undefined;
  private readonly bluetooth: BluetoothConnector | undefined;
  private hasScanned = false;
  private cancelReconnectTime?: () => void;

  constructor(
    private readonly screen: Screen<SubpageParams>,
    kind: keyof typeof subpageKinds,
    private readonly options: SubpageLinkOptions,
  ) {
    const { macAddress = '', connType = transports.broker, connStat, isOnlineAtBroker = true, socket } = screen.params;
    this.kind = subpageKinds[kind];
    this.state = observableState({ connType, isOnlineAtBroker, wasJustDisconnected: false });
    this.lan = socket ?? LanLink.socketHolder;
    this.broker = new BrokerLink(screen, {
      ...options,
      subscribesFirst: this.kind.subscribesFirst,
      isOnlineAtFirst: true,
      reportHandlers: {
        [`returnisonline${wifiModuleMac(macAddress)}`]: ({ isOnLine }) => {
          this.state.isOnlineAtBroker = isOnLine !== false;
          if (!this.isOnline) options.onOffline?.();
        },
        [`PROWT${macAddress}`]: report => options.onReport(report, transports.broker),
        ...options.reportHandlers,
      },
      listHandlers: { [`PROWT${macAddress}`]: list => options.onList?.(list) },
    });
    if (!this.kind.tracksConnection) return;
    // Add this cleanup before `BluetoothConnector` adds its own, which would otherwise end the connection of the
    // previous screen.
    screen.addCleanup(() => this.bluetooth?.link.detach());
    this.bluetooth = new BluetoothConnector(screen, {
      macAddress,
      tag: options.tag,
      onVerified: () => {
        this.state.connType = transports.bluetooth;
        runWaitingCommands(this);
      },
      onDisconnected: () => {
        if (this.state.connType === transports.bluetooth || this.hasScanned) this.state.connType = transports.broker;
      },
      onReport: report => {
        if (this.connType === transports.bluetooth) options.onReport(report, transports.bluetooth);
      },
    });
    this.bluetooth.state.connStat =
      connStat ?? (connType === transports.bluetooth ? connStats.connected : connStats.disconnected);
  }

  /** The transport that the messages of the subpage use now. */
  get connType(): ConnType {
    const { connType } = this.state;
    if (!this.kind.commandTransports.includes(connType)) return transports.broker;
    if (connType !== transports.lan) return connType;
    // The previous screen may have switched to another transport meanwhile.
    const isLanInUse = this.lan?.toRouteParams().connType === transports.lan;
    return isLanInUse ? transports.lan : transports.broker;
  }

  /** Whether the device can be reached. Don't use this in subpages with their own handler for "returnisonline". */
  get isOnline(): boolean {
    return this.connType !== transports.broker || this.state.isOnlineAtBroker || this.state.wasJustDisconnected;
  }

  get connStat(): ConnStat | undefined {
    return this.bluetooth?.state.connStat;
  }

  /** Call this when the subpage opens. */
  open(): void {
    const { screen, options, bluetooth } = this;
    const { connType, socket } = screen.params;
    if (bluetooth) void bluetooth.shareConnection({ isInUse: connType === transports.bluetooth });
    else if (connType === transports.bluetooth) this.followBluetooth();
    if (socket && this.kind.commandTransports.includes(transports.lan)) {
      const subscription = socket.addReportListener(report => {
        if (this.connType === transports.lan) options.onReport(report, transports.lan);
      });
      screen.addCleanup(() => subscription.remove());
    }
    if (connType === transports.bluetooth) options.onBluetoothSubscribed?.();
    this.broker.open();
  }

  /**
   * Receives the notifications of the device. When Bluetooth is disconnected, the subpage uses the broker. The previous
   * screen reconnects by itself. When the next notification arrives, the subpage uses Bluetooth again.
   */
  private followBluetooth(): void {
    const { screen, options } = this;
    const { manager, peripheralId } = BleModuleDianYuan;
    const subscriptions = [
      manager.onDisconnected(peripheralId, () => this.changeConnType(transports.broker)),
      BleModuleDianYuan.monitorMessages(
        report => {
          this.changeConnType(transports.bluetooth);
          options.onReport(report, transports.bluetooth);
        },
        options.tag,
        list => {
          this.changeConnType(transports.bluetooth);
          options.onList?.(list);
        },
      ),
    ];
    screen.addCleanup(() => subscriptions.forEach(subscription => subscription.remove()));
  }

  /** Uses another transport from now on, because Bluetooth was disconnected or is back. */
  private changeConnType(connType: ConnType): void {
    if (connType === this.state.connType) return;
    this.state.connType = connType;
    // Subpages that open from here get the route parameters of this one.
    this.screen.navigation.setParams({ connType });
    if (connType === transports.broker) {
      // Count the device as online for a moment longer: the previous screen may reconnect at once.
      this.state.wasJustDisconnected = true;
      this.cancelReconnectTime?.();
      this.cancelReconnectTime = this.screen.runAfter(directReconnectTime, () => {
        this.state.wasJustDisconnected = false;
        if (!this.isOnline) this.options.onOffline?.();
      });
    }
    runWaitingCommands(this);
  }

  /**
   * Connects over Bluetooth. Call this when the user asks for it. When the subpage closes, the previous screen keeps
   * the connection.
   */
  scan(): void {
    if (!this.bluetooth) return;
    // The previous screen scans too, but a phone runs only one scan at a time. If the previous screen connects first,
    // use its connection.
    if (!this.hasScanned) this.screen.runEvery(500, () => void this.bluetooth?.tryAdoptConnection());
    this.hasScanned = true;
    if (!BleModuleDianYuan.deviceMap.has(this.bluetooth.bluetoothName)) promptForBluetoothPermission();
    void this.bluetooth.connectOrScan();
  }

  /** Like `BrokerLink.queryOnConnect`, but doesn't wait for the broker if the subpage uses another transport. */
  queryOnConnect(query: () => void): void {
    this.broker.queryOnConnect(query, { overOtherTransport: this.connType !== transports.broker });
  }

  /** Like `BrokerLink.sendWhenConnected`, but runs `send` at once if the subpage uses Bluetooth or the LAN. */
  sendWhenConnected(send: () => void, options?: Pick<SendOptions, 'afterWaiting'>): void {
    if (this.connType !== transports.broker) send();
    else this.broker.sendWhenConnected(send, { ...options, sender: this });
  }

  /**
   * Sends a message over the transport in use, even after the subpage has closed. Returns whether the message was sent,
   * not whether it arrived.
   */
  send(text: string): boolean {
    if (!this.kind.hasAddressInTexts) this.selectSupply();
    return this.sendOverTransport(text);
  }

  /**
   * Call this before sending a message without a bus address. A master passes such a message to the supply that was
   * addressed last, and another phone may have addressed a different one.
   */
  selectSupply(): void {
    const { addr } = this.screen.params;
    if (addr) this.sendOverTransport(formatFindQuery(addr));
  }

  /**
   * Returns whether the message was sent. If it is lost later, the optimistic updates for this command are rolled back.
   */
  private sendOverTransport(text: string): boolean {
    if (this.connType === transports.broker) return this.broker.publish(`APPWT${this.screen.params.macAddress}`, text);
    const rollBack = getRollbackOfCurrentCommand();
    if (this.connType === transports.bluetooth) BleModuleDianYuan.write(text).catch(() => rollBack?.());
    else this.lan?.sendUdpMessage(text);
    return true;
  }
}
