/**
 * Connects a screen to a power supply, a master or a PWM generator over Bluetooth. Finds the device's module by the end
 * of its MAC address, checks that it belongs to the right device, and receives its reports.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneProtocol';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import type { Report } from '../../../shell/links/report';
import { promptForBluetoothPermission } from '../phone/permissions';
import { BluetoothLink } from './BluetoothLink';

/** The states of the Bluetooth connection. `connStat` contains one of these numbers, also in route parameters. */
export const connStats = { connecting: 1, disconnected: 2, connected: 3 } as const;
export type ConnStat = (typeof connStats)[keyof typeof connStats];

export interface BluetoothConnectorOptions {
  macAddress: string;
  /**
   * A message that the app writes to the module after each connection. If the module then reports nothing, the app
   * disconnects it. Without this message, the screen subscribes to notifications at once, and doesn't wait for a
   * report.
   */
  firstWrite?: string;
  /**
   * Runs when the first report shows that the module belongs to the right device. Don't send commands earlier, because
   * it could be a neighbor's device.
   */
  onVerified: () => void;
  /** Runs when the connection was lost or ended, or couldn't be made. */
  onDisconnected: () => void;
  onReport: (report: Report) => void;
  onBluetoothSubscribed?: () => void;
  /** Names the subscription in console messages. */
  tag?: string;
}

/** The delay before a step is tried again, in ms. */
const retryDelay = 500;
/** How long a module may take to send its first report, in ms. A slower module is broken, or is of an unknown type. */
const firstReportTimeout = 15_000;

/**
 * Returns the beginning of the name that a module advertises. The name only contains the last byte of the MAC address,
 * so another device nearby may have the same name.
 */
const bluetoothNamePrefix = (mac: string): string => `velmorax-${mac.slice(mac.lastIndexOf(':') + 1).toLowerCase()}`;

/** Returns a module's Bluetooth address, which is its Wi-Fi address plus two. */
export const incrementMacAddressLastByte = (mac: string): string =>
  mac.replace(/[\da-f]{1,2}$/i, byte => ((parseInt(byte, 16) + 2) % 256).toString(16).toUpperCase().padStart(2, '0'));

export class BluetoothConnector {
  readonly state = observableState<{ connStat: ConnStat }>({ connStat: connStats.disconnected });
  readonly bluetoothName: string;
  readonly link: BluetoothLink;
  /** The ids of modules with the right name that belong to another device, or that sent no report. */
  private readonly rejectedIds = new Set<string>();
  private hasRequestedPermission = false;
  /** Whether the connected module has yet to send its first report. */
  private isUnverified = false;

  constructor(
    private readonly screen: Screen,
    private readonly options: BluetoothConnectorOptions,
  ) {
    this.bluetoothName = bluetoothNamePrefix(options.macAddress);
    this.link = new BluetoothLink(screen, BleModuleDianYuan, () => this.forgetModule());
  }

  /**
   * Makes one attempt to connect: uses an existing connection, connects to a module that is already known, or scans for
   * the module's name.
   */
  async connectOrScan(): Promise<void> {
    const isWaitingForFirstReport = this.link.id && this.isUnverified;
    if (this.link.isConnecting || isWaitingForFirstReport) return;
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.rejectedIds.has(id)) {
      // `connStat` may come from the previous screen, and may be outdated if that screen has lost its connection
      // meanwhile.
      if (!BleModuleDianYuan.isConnecting) this.state.connStat = connStats.disconnected;
      return this.link.scan(device => this.onDeviceFound(device));
    }
    const isConnected = await BleModuleDianYuan.manager.isConnected(id).catch(() => undefined);
    if (!this.screen.isOpen || this.link.isConnecting) return;
    if (isConnected) return this.adoptConnection(id);
    // `undefined` if the phone couldn't check the connection.
    if (isConnected === false) this.options.onDisconnected();
    await this.connect(id);
  }

  /** Uses a connection if another screen has made one meanwhile. Doesn't connect by itself. */
  async tryAdoptConnection(): Promise<void> {
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.rejectedIds.has(id) || this.state.connStat !== connStats.disconnected) return;
    const isConnected = await BleModuleDianYuan.manager.isConnected(id).catch(() => false);
    if (!isConnected || !this.screen.isOpen || BleModuleDianYuan.isConnecting) return;
    // Another attempt may have changed the state meanwhile.
    if (this.state.connStat === connStats.disconnected) this.adoptConnection(id);
  }

  /** Uses an existing connection as if this screen had made it. */
  private adoptConnection(id: string): void {
    this.link.stopScan();
    this.link.adoptConnection(id);
    this.onConnected(id);
  }

  /**
   * Shares the Bluetooth connection of the previous screen. Pass `isInUse` if that screen's commands use Bluetooth.
   * This screen then also receives the device's reports. Otherwise, it only shows the state of the connection, and
   * waits if the previous screen is still connecting.
   */
  async shareConnection({ isInUse }: { isInUse: boolean }): Promise<void> {
    if (!isInUse) {
      if (this.state.connStat === connStats.disconnected) return;
      if (BleModuleDianYuan.isConnecting) {
        this.screen.runAfter(retryDelay, () => void this.shareConnection({ isInUse }));
        return;
      }
    }
    const id = isInUse ? BleModuleDianYuan.peripheralId : BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined) return this.onNotConnected();
    this.link.adoptConnection(id);
    if (isInUse) {
      this.onConnected(id);
      // Subscribe now, because a command's reply may arrive before the services are checked again.
      if (this.options.firstWrite !== undefined) this.monitorAfter();
    }
    // The connection may have been lost while this screen was opening.
    const isConnected = await this.link.resolveIfStillConnected(
      BleModuleDianYuan.manager.isConnected(id).catch(() => false),
    );
    if (isConnected) {
      this.state.connStat = connStats.connected;
    } else {
      this.link.detach();
      this.onNotConnected();
    }
  }

  private onDeviceFound(device: BlePeripheral | Error): void {
    if (device instanceof Error) {
      // The scan has failed, probably because the permission is missing. Ask for it only once.
      if (!this.hasRequestedPermission) promptForBluetoothPermission();
      this.hasRequestedPermission = true;
      return;
    }
    const hasRightName = device.name?.startsWith(this.bluetoothName);
    if (hasRightName && !this.rejectedIds.has(device.id)) void this.connect(device.id);
  }

  private async connect(id: string): Promise<void> {
    this.link.stopScan();
    // Another screen is connecting, and `BleModuleDianYuan` makes only one connection at a time.
    if (BleModuleDianYuan.isConnecting) return;
    this.state.connStat = connStats.connecting;
    const failure = await this.link.connect(id, this.bluetoothName);
    if (failure) this.onNotConnected();
    else this.onConnected(id);
  }

  /** Subscribes to the module's reports. Rejects the module if it sends none. */
  private onConnected(id: string): void {
    this.state.connStat = connStats.connected;
    this.isUnverified = true;
    if (this.options.firstWrite === undefined) return this.monitorAfter();
    this.link.startTimeout(firstReportTimeout, () => {
      if (this.isUnverified) this.rejectModule(id, 'sent no report');
    });
    void this.monitor(id);
  }

  /**
   * Disconnects from a module that belongs to another device or sends no report, and ignores it until the screen
   * closes.
   */
  private rejectModule(id: string, reason: string): void {
    console.warn(`${this.bluetoothName} ${reason}`);
    this.rejectedIds.add(id);
    this.disconnect();
  }

  private onNotConnected(): void {
    this.state.connStat = connStats.disconnected;
    this.options.onDisconnected();
  }

  /** Runs when the connection has ended. The next attempt scans for the module's name again. */
  private forgetModule(): void {
    BleModuleDianYuan.deviceMap.delete(this.bluetoothName);
    this.onNotConnected();
  }

  private disconnect(): void {
    this.link.disconnect();
    this.forgetModule();
  }

  /**
   * Discovers the module's services, and subscribes to its notifications. A module that has just started may not list
   * all services yet, so this is repeated until they are complete.
   */
  async monitor(id = this.link.id): Promise<void> {
    if (id === undefined) return;
    const { link } = this;
    const characteristics = await link
      .resolveIfStillConnected(BleModuleDianYuan.manager.discoverCharacteristics(id))
      .catch(() => undefined);
    // Without the services, the screen can't subscribe: it could send commands, but would receive no reports.
    if (!characteristics) return this.disconnect();
    if (this.options.firstWrite !== undefined) void link.write(this.options.firstWrite);
    const { service, characteristic, notify } = BleModuleDianYuan.variant;
    const isListed = (uuid: string) =>
      characteristics.some(listed => listed.service === service && listed.uuid === uuid);
    link.runAfter(retryDelay, () => {
      if (isListed(characteristic) && isListed(notify)) this.monitorAfter();
      else void this.monitor(id);
    });
  }

  private cancelMonitor = (): void => undefined;

  /**
   * Subscribes to the module's notifications. Rejects the module if a report shows that it belongs to another device.
   */
  private monitorAfter(): void {
    const { id } = this.link;
    this.cancelMonitor();
    this.cancelMonitor = this.link.monitorMessages(report => {
      if (report['MAC'] !== undefined && report['MAC'] !== this.options.macAddress)
        return this.rejectModule(id!, 'is another device');
      if (this.isUnverified) this.options.onVerified();
      this.isUnverified = false;
      this.options.onReport(report);
    }, this.options.tag);
    this.options.onBluetoothSubscribed?.();
  }
}
