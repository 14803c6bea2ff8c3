/** The line of a page that lies above a `ThreeWayLink`: it borrows that screen's way, listens beside it and closes nothing. */
import { type Screen, observableState } from '../../../navigation/Screen';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import { currentRollback } from '../../../shell/links/optimistic';
import { type ConnType, LanLink } from '../../../shell/links/LanLink';
import { sendOverOtherTransport } from '../../../shell/links/mqtt';
import type { Report } from '../../../shell/links/report';
import { requestBluetoothPermission } from '../phone/permissions';
import { DeviceLink, type DeviceLinkOptions, presenceHandler } from './DeviceLink';
import { findCommand } from './commandTexts';
import { type ConnStat, BluetoothConnector } from './BluetoothConnector';

interface SubpageKind {
  /** Besides the broker. A page that was opened on another way sends over the broker. */
  commandTransports: readonly ConnType[];
  /** It notices when its way is gone, and can make a Bluetooth link. The others stay on the way that they opened with. */
  tracksConnection?: true;
  /** As in `LinkPlan`. */
  subscribesFirst?: true;
  /** Its texts say for which supply behind a master they are. */
  hasAddressInTexts?: true;
}

/** All hear the broker always, and Bluetooth when they were opened on it. */
const subpageKinds = {
  settings: { commandTransports: [2, 3], tracksConnection: true, subscribesFirst: true, hasAddressInTexts: true },
  dataGroups: { commandTransports: [] },
  /** Battery, MPPT, programs. */
  sidePage: { commandTransports: [2] },
} satisfies Record<string, SubpageKind>;

/** What `ThreeWayLink.handOver` gives, as far as a guest reads it. */
export interface SubpageParams {
  macAddress: string;
  /** The supply's place on a master's bus. */
  addr?: number | null;
  connType: ConnType;
  connStat?: ConnStat;
  /** Without it a page on the LAN sends datagrams and hears none. */
  socket?: LanLink | null;
}

export interface SubpageLinkOptions
  extends
    Pick<DeviceLinkOptions, 'connectQjMqtt' | 'needsData'>,
    Partial<Pick<DeviceLinkOptions, 'reportHandlers' | 'onMessage'>> {
  /** Whose notifications they are, for the console. */
  tag: string;
  /** What the device says on "PROWT", in a notification or in a datagram. */
  onReport: (report: Report, transport: ConnType) => void;
  /** A bare list on "PROWT" or in a notification. */
  onList?: (list: unknown[]) => void;
  /** The page was opened on Bluetooth and hears it now; the broker's set-up comes after this. */
  onBluetoothSubscribed?: () => void;
}

export class SubpageLink {
  readonly broker: DeviceLink;
  private readonly kind: SubpageKind;
  private readonly state;
  private readonly lan: LanLink | undefined;
  private readonly bluetooth: BluetoothConnector | undefined;
  private hasScanned = false;

  constructor(
    private readonly screen: Screen<SubpageParams>,
    kind: keyof typeof subpageKinds,
    private readonly options: SubpageLinkOptions,
  ) {
    const { macAddress = '', connType = 1, connStat, socket } = screen.params;
    this.kind = subpageKinds[kind];
    this.state = observableState({ connType });
    this.lan = socket ?? LanLink.holder;
    this.broker = new DeviceLink(screen, {
      ...options,
      subscribesFirst: this.kind.subscribesFirst,
      reportHandlers: {
        ...presenceHandler(macAddress),
        [`PROWT${macAddress}`]: report => options.onReport(report, 1),
        ...options.reportHandlers,
      },
      listHandlers: { [`PROWT${macAddress}`]: list => options.onList?.(list) },
    });
    if (!this.kind.tracksConnection) return;
    // Before the finder's own end, which would take the link away from the screen beneath.
    screen.addCleanup(() => this.bluetooth?.link.release());
    this.bluetooth = new BluetoothConnector(screen, {
      macAddress,
      tag: options.tag,
      onVerified: () => {
        this.state.connType = 2;
        sendOverOtherTransport(this);
      },
      onDisconnected: () => (this.state.connType === 2 || this.hasScanned) && (this.state.connType = 1),
      onReport: report => this.connType === 2 && options.onReport(report, 2),
    });
    this.bluetooth.state.connStat = connStat ?? (connType === 2 ? 3 : 2);
  }

  /** The way that the page's texts take now. */
  get connType(): ConnType {
    const { connType } = this.state;
    if (!this.kind.commandTransports.includes(connType)) return 1;
    return connType === 3 && this.lan?.toRouteParams().connType !== 3 ? 1 : connType;
  }

  get connStat(): ConnStat | undefined {
    return this.bluetooth?.state.connStat;
  }

  open(): void {
    const { screen, options, bluetooth } = this;
    const { connType, socket } = screen.params;
    if (bluetooth) void bluetooth.joinLink(connType === 2);
    else if (connType === 2) {
      const subscription = BleModuleDianYuan.monitorMessages(
        report => options.onReport(report, 2),
        options.tag,
        options.onList,
      );
      screen.addCleanup(() => subscription.remove());
    }
    if (socket && this.kind.commandTransports.includes(3)) {
      const subscription = socket.listen(report => this.connType === 3 && options.onReport(report, 3));
      screen.addCleanup(() => subscription.remove());
    }
    if (connType === 2) options.onBluetoothSubscribed?.();
    this.broker.open();
  }

  /** The user asks for a Bluetooth link. One that comes of it is left to the screen beneath. */
  scan(): void {
    if (!this.bluetooth) return;
    // The screen beneath looks too, and the phone has one scan: it may be the one that finds the module.
    if (!this.hasScanned) this.screen.runEvery(500, () => void this.bluetooth?.tryAdoptConnection());
    this.hasScanned = true;
    if (!BleModuleDianYuan.deviceMap.has(this.bluetooth.bluetoothName)) requestBluetoothPermission();
    void this.bluetooth.scan();
  }

  /** A page's first read: at once, or when the outage is over. Like the next two it sends with `send`. */
  onConnected(query: () => void, readOptions?: { needsData: () => boolean }): void {
    this.broker.onConnected(query, { overOtherTransport: this.connType !== 1, ...readOptions });
  }

  command(action: () => void, actionAfterReconnect = action): void {
    if (this.connType !== 1) action();
    else this.broker.command(action, actionAfterReconnect, this);
  }

  /** One text over the page's way, also after the page has closed. Tells whether it left; nobody learns whether it arrived. */
  send(text: string): boolean {
    if (!this.kind.hasAddressInTexts) this.selectSupply();
    return this.transmit(text);
  }

  /**
   * Goes before a text that bears no address: a master hands that to the slave that was named last, and another phone may
   * have named one since.
   */
  selectSupply(): void {
    const { addr } = this.screen.params;
    if (addr) this.transmit(findCommand(addr));
  }

  private transmit(text: string): boolean {
    if (this.connType === 1) return this.broker.publish(`APPWT${this.screen.params.macAddress}`, text);
    const rollBack = currentRollback();
    if (this.connType === 2) BleModuleDianYuan.write(text).catch(() => rollBack?.());
    else this.lan?.sendUdpMessage(text);
    return true;
  }
}
