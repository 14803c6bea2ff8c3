/** Finds the Bluetooth side of a supply, a master or a generator by its MAC, links it, checks its service and hears it. */
import { type Screen, watched } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { BleModuleDianYuan } from '../../../shell/links/ble';
import type { Report } from '../../../shell/links/report';
import { askForBluetooth } from '../phone/permissions';
import { BluetoothLink } from './BluetoothLink';

/** 1 connecting, 2 not connected, 3 connected. */
export type ConnStat = 1 | 2 | 3;

export interface NearbyPlan {
  macAddress: string;
  /** Written after each discovery. A page without one checks no service and subscribes at once. */
  firstWrite?: string;
  /** The module has spoken, and not as another device. Until then it may be a neighbour's, and gets no command. */
  proven: () => void;
  /** There is no link: it was lost, ended, or could not be made. */
  unlinked: () => void;
  heard: (report: Report) => void;
  subscribed?: () => void;
  /** Whose notifications they are, for the console. */
  tag?: string;
}

const pause = 500;
/** A module that is asked for reports and has not said a word by then is none that this page knows, or a broken one. */
const firstWordWithin = 15_000;

/** How the name that a module advertises begins. One byte is little: a neighbour's may be the same. */
const bluetoothNameOf = (mac: string): string => `velmorax-${mac.slice(mac.lastIndexOf(':') + 1).toLowerCase()}`;

/** A module's Bluetooth address is two above that of its Wi-Fi. */
export const incrementMacAddressLastByte = (mac: string): string =>
  mac.replace(/[\da-f]{1,2}$/i, byte => ((parseInt(byte, 16) + 2) % 256).toString(16).toUpperCase().padStart(2, '0'));

export class NearbyModule {
  readonly state = watched<{ connStat: ConnStat }>({ connStat: 2 });
  readonly bluetoothName: string;
  readonly link: BluetoothLink;
  /** Modules with the right name that turned out to be another device, or mute. */
  private readonly strangers = new Set<string>();
  private askedPermission = false;
  /** The link has not brought a word yet. */
  private isNew = false;

  constructor(
    private readonly screen: Screen,
    private readonly plan: NearbyPlan,
  ) {
    this.bluetoothName = bluetoothNameOf(plan.macAddress);
    this.link = new BluetoothLink(screen, BleModuleDianYuan, () => this.forget());
  }

  /** One pass: takes a link over that is up, connects to a module that is known, or looks for it by name. */
  async scan(): Promise<void> {
    if (this.link.isConnecting || (this.link.id && this.isNew)) return;
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.strangers.has(id)) {
      // A link or an attempt that was handed over has come to nothing.
      if (!BleModuleDianYuan.isConnecting) this.state.connStat = 2;
      return this.link.scan(seen => this.sighted(seen));
    }
    const connected = await BleModuleDianYuan.manager.isConnected(id).catch(() => undefined);
    if (!this.screen.isOpen || this.link.isConnecting) return;
    if (connected) return this.takeOver(id);
    if (connected === false) this.plan.unlinked();
    await this.connect(id);
  }

  /** Takes a link over that another screen has made meanwhile, and makes none itself. */
  async adopt(): Promise<void> {
    const id = BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined || this.strangers.has(id) || this.state.connStat !== 2) return;
    const connected = await BleModuleDianYuan.manager.isConnected(id).catch(() => false);
    if (connected && this.screen.isOpen && this.state.connStat === 2 && !BleModuleDianYuan.isConnecting)
      this.takeOver(id);
  }

  private takeOver(id: string): void {
    this.link.stopScan();
    this.link.takeOver(id);
    this.linked(id);
  }

  /** Follows the link of the screen beneath, or its attempt at one; `inUse` also hears it. */
  async join(inUse: boolean): Promise<void> {
    if (this.state.connStat === 2 && !inUse) return;
    if (BleModuleDianYuan.isConnecting && !inUse) return void this.screen.later(pause, () => void this.join(false));
    const id = inUse ? BleModuleDianYuan.peripheralId : BleModuleDianYuan.deviceMap.get(this.bluetoothName);
    if (id === undefined) return this.unlinked();
    this.link.takeOver(id);
    if (inUse) {
      this.linked(id);
      // Commands take it from now on: an answer may come before the service has been looked at again.
      if (this.plan.firstWrite !== undefined) this.monitorAfter();
    }
    // It may have gone while the page was opening.
    const connected = await this.link.whileLinked(BleModuleDianYuan.manager.isConnected(id).catch(() => false));
    if (connected) return void (this.state.connStat = 3);
    this.link.letGo();
    this.unlinked();
  }

  private sighted(seen: BlePeripheral | Error): void {
    if (seen instanceof Error) {
      if (!this.askedPermission) askForBluetooth();
      this.askedPermission = true;
    } else if (seen.name?.startsWith(this.bluetoothName) && !this.strangers.has(seen.id)) void this.connect(seen.id);
  }

  private async connect(id: string): Promise<void> {
    this.link.stopScan();
    if (BleModuleDianYuan.isConnecting) return;
    this.state.connStat = 1;
    if (await this.link.connect(id, this.bluetoothName)) this.unlinked();
    else this.linked(id);
  }

  private linked(id: string): void {
    this.state.connStat = 3;
    this.isNew = true;
    if (this.plan.firstWrite === undefined) return this.monitorAfter();
    this.link.limit(firstWordWithin, () => this.isNew && this.passOver(id, 'says nothing'));
    void this.monitor(id);
  }

  /** Not tried again while this page is open. */
  private passOver(id: string, why: string): void {
    console.warn(`${this.bluetoothName} ${why}`);
    this.strangers.add(id);
    this.drop();
  }

  private unlinked(): void {
    this.state.connStat = 2;
    this.plan.unlinked();
  }

  /** The next pass looks by name again. */
  private forget(): void {
    BleModuleDianYuan.deviceMap.delete(this.bluetoothName);
    this.unlinked();
  }

  private drop(): void {
    this.link.disconnect();
    this.forget();
  }

  /** A module that has just woken may not list its service yet. */
  async monitor(id = this.link.id): Promise<void> {
    if (id === undefined) return;
    const { link } = this;
    const offered = await link.whileLinked(BleModuleDianYuan.manager.discover(id)).catch(() => undefined);
    // Such a link would take every command and never say anything.
    if (!offered) return this.drop();
    if (this.plan.firstWrite !== undefined) void link.write(this.plan.firstWrite);
    const { service, characteristic, notify } = BleModuleDianYuan.variant;
    const has = (uuid: string) => offered.some(one => one.service === service && one.uuid === uuid);
    link.later(pause, () => (has(characteristic) && has(notify) ? this.monitorAfter() : void this.monitor(id)));
  }

  private cancelMonitor = (): void => undefined;

  private monitorAfter(): void {
    const { id } = this.link;
    this.cancelMonitor();
    this.cancelMonitor = this.link.monitorMessages(report => {
      if (report['MAC'] !== undefined && report['MAC'] !== this.plan.macAddress)
        return this.passOver(id!, 'is another device');
      if (this.isNew) this.plan.proven();
      this.isNew = false;
      this.plan.heard(report);
    }, this.plan.tag);
    this.plan.subscribed?.();
  }
}
