/** Finds the Bluetooth side of a supply, a master or a generator by its MAC, links it, checks its service and hears it. */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { BleModuleDianYuan } from '../../../shell/links/BleModule';
import type { Report } from '../../../shell/links/report';
import { requestBluetoothPermission } from '../phone/permissions';
import { BluetoothLink } from './BluetoothLink';

/** 1 connecting, 2 not connected, 3 connected. */
export type ConnStat = 1 | 2 | 3;

export interface BluetoothConnectorOptions {
  macAddress: string;
  /** Written after each discovery. A page without one checks no service and subscribes at once. */
  firstWrite?: string;
  /** The module has spoken, and not as another device. Until then it may be a neighbour's, and gets no command. */
  onVerified: () => void;
  /** There is no link: it was lost, ended, or could not be made. */
  onDisconnected: () => void;
  onReport: (report: Report) => void;
  onBluetoothSubscribed?: () => void;
  /** Whose notifications they are, for the console. */
  tag?: string;
}

const retryDelay = 500;
/** A module that is asked for reports and has not said a word by then is none that this page knows, or a broken one. */
const firstReportTimeout = 15_000;

/** How the name that a module advertises begins. One byte is little: a neighbour's may be the same. */
const bluetoothNamePrefix = (mac: string): string => `velmorax-${mac.slice(mac.lastIndexOf(':') + 1).toLowerCase()}`;

/** A module's Bluetooth address is two above that of its Wi-Fi. */
export const incrementMacAddressLastByte = (mac: string): string =>
  mac.replace(/[\da-f]{1,2}$/i, byte => ((parseInt(byte, 16) + 2) % 256).toString(16).toUpperCase().padStart(2, '0'));

export class BluetoothConnector {
  readonly state = observableState<{ connStat: ConnStat }>({ connStat: 2 });
  readonly bluetoothName: string;
  readonly link: BluetoothLink;
  /** Modules with the right name that turned out to be another device, or mute. */
  private readonly rejectedIds = new Set<string>();
  private hasRequestedPermission = false;
  /** The link has not brought a word yet. */
  private isUnverified = false;

  constructor(
    private readonly screen: Screen,
    private readonly options: BluetoothConnectorOptions,
  ) {
    this.bluetoothName = bluetoothNamePrefix(options.macAddress);
    this.link = new BluetoothLink(screen, BleModuleDianYuan, () => this.forgetModule());
  }

  /** One pass: takes a link over that is up, connects to a module that is known, or looks for it by name. */
  async scan(): Promise<void> {
    if (this.link.isConnecting || (this.link.id && this.isUnverified)) return;
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.rejectedIds.has(id)) {
      // A link or an attempt that was handed over has come to nothing.
      if (!BleModuleDianYuan.isConnecting) this.state.connStat = 2;
      return this.link.scan(device => this.onDeviceFound(device));
    }
    const isConnected = await BleModuleDianYuan.manager.isConnected(id).catch(() => undefined);
    if (!this.screen.isOpen || this.link.isConnecting) return;
    if (isConnected) return this.adoptConnection(id);
    if (isConnected === false) this.options.onDisconnected();
    await this.connect(id);
  }

  /** Takes a link over that another screen has made meanwhile, and makes none itself. */
  async tryAdoptConnection(): Promise<void> {
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.rejectedIds.has(id) || this.state.connStat !== 2) return;
    const isConnected = await BleModuleDianYuan.manager.isConnected(id).catch(() => false);
    if (isConnected && this.screen.isOpen && this.state.connStat === 2 && !BleModuleDianYuan.isConnecting)
      this.adoptConnection(id);
  }

  private adoptConnection(id: string): void {
    this.link.stopScan();
    this.link.adoptConnection(id);
    this.onLinked(id);
  }

  /** Follows the link of the screen beneath, or its attempt at one; `inUse` also hears it. */
  async joinLink(isInUse: boolean): Promise<void> {
    if (this.state.connStat === 2 && !isInUse) return;
    if (BleModuleDianYuan.isConnecting && !isInUse)
      return void this.screen.runAfter(retryDelay, () => void this.joinLink(false));
    const id = isInUse ? BleModuleDianYuan.peripheralId : BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined) return this.onUnlinked();
    this.link.adoptConnection(id);
    if (isInUse) {
      this.onLinked(id);
      // Commands take it from now on: an answer may come before the service has been looked at again.
      if (this.options.firstWrite !== undefined) this.monitorAfter();
    }
    // It may have gone while the page was opening.
    const isConnected = await this.link.whileLinked(BleModuleDianYuan.manager.isConnected(id).catch(() => false));
    if (isConnected) return void (this.state.connStat = 3);
    this.link.release();
    this.onUnlinked();
  }

  private onDeviceFound(device: BlePeripheral | Error): void {
    if (device instanceof Error) {
      if (!this.hasRequestedPermission) requestBluetoothPermission();
      this.hasRequestedPermission = true;
    } else if (device.name?.startsWith(this.bluetoothName) && !this.rejectedIds.has(device.id))
      void this.connect(device.id);
  }

  private async connect(id: string): Promise<void> {
    this.link.stopScan();
    if (BleModuleDianYuan.isConnecting) return;
    this.state.connStat = 1;
    if (await this.link.connect(id, this.bluetoothName)) this.onUnlinked();
    else this.onLinked(id);
  }

  private onLinked(id: string): void {
    this.state.connStat = 3;
    this.isUnverified = true;
    if (this.options.firstWrite === undefined) return this.monitorAfter();
    this.link.timeout(firstReportTimeout, () => this.isUnverified && this.reject(id, 'says nothing'));
    void this.monitor(id);
  }

  /** Not tried again while this page is open. */
  private reject(id: string, reason: string): void {
    console.warn(`${this.bluetoothName} ${reason}`);
    this.rejectedIds.add(id);
    this.disconnect();
  }

  private onUnlinked(): void {
    this.state.connStat = 2;
    this.options.onDisconnected();
  }

  /** The next pass looks by name again. */
  private forgetModule(): void {
    BleModuleDianYuan.deviceMap.delete(this.bluetoothName);
    this.onUnlinked();
  }

  private disconnect(): void {
    this.link.disconnect();
    this.forgetModule();
  }

  /** A module that has just woken may not list its service yet. */
  async monitor(id = this.link.id): Promise<void> {
    if (id === undefined) return;
    const { link } = this;
    const characteristics = await link.whileLinked(BleModuleDianYuan.manager.discover(id)).catch(() => undefined);
    // Such a link would take every command and never say anything.
    if (!characteristics) return this.disconnect();
    if (this.options.firstWrite !== undefined) void link.write(this.options.firstWrite);
    const { service, characteristic, notify } = BleModuleDianYuan.variant;
    const isListed = (uuid: string) =>
      characteristics.some(listed => listed.service === service && listed.uuid === uuid);
    link.runAfter(retryDelay, () =>
      isListed(characteristic) && isListed(notify) ? this.monitorAfter() : void this.monitor(id),
    );
  }

  private cancelMonitor = (): void => undefined;

  private monitorAfter(): void {
    const { id } = this.link;
    this.cancelMonitor();
    this.cancelMonitor = this.link.monitorMessages(report => {
      if (report['MAC'] !== undefined && report['MAC'] !== this.options.macAddress)
        return this.reject(id!, 'is another device');
      if (this.isUnverified) this.options.onVerified();
      this.isUnverified = false;
      this.options.onReport(report);
    }, this.options.tag);
    this.options.onBluetoothSubscribed?.();
  }
}
