/** The phone's one Bluetooth radio, shared by all open screens. */
import { appInBackground } from '../../platform/appState';
import { ble } from '../../platform/network/ble';
import type { Ble, BleEvents } from '../../platform/network/ble';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneWire';
import { asError } from '../errors';
import type { Subscription } from '../events';

export interface Peripheral {
  id: string;
  name: string | null;
  /** A write or notification carries three bytes less. */
  mtu: number;
}

/**
 * One function of the radio that is on or off. Steps are taken one after the other, and a step that is taken back in the
 * same breath is none: phones refuse apps that start a scan every few seconds.
 */
class RadioSwitch {
  private isOn = false;
  private isWanted = false;
  private isSwitching = false;

  constructor(
    private readonly switchTo: (on: boolean) => Promise<unknown>,
    private readonly onFailure: (error: Error) => unknown,
  ) {}

  set(on: boolean): void {
    this.isWanted = on;
    if (this.isSwitching) return;
    this.isSwitching = true;
    void this.applyWanted();
  }

  /** Switches it on once more, if it is on. */
  switchOnAgain(): void {
    this.isOn = false;
    this.set(this.isWanted);
  }

  private async applyWanted(): Promise<void> {
    await Promise.resolve();
    while (this.isOn !== this.isWanted) {
      const to = this.isWanted;
      try {
        await this.switchTo(to);
      } catch (error) {
        // What cannot be switched off is off already: its link or the radio has gone.
        if (to) {
          this.isWanted = false;
          this.onFailure(asError(error));
          continue;
        }
      }
      this.isOn = to;
    }
    this.isSwitching = false;
  }
}

type ScanListener = (device: BlePeripheral | Error) => void;
type ValueListener = (value: string | Error) => void;
interface Monitor {
  notifySwitch: RadioSwitch;
  listeners: Set<ValueListener>;
}

export class BleCentral {
  private readonly deviceNames = new Map<string, string | null>();
  private readonly links = new Map<string, Peripheral>();
  private readonly monitors = new Map<string, Monitor>();
  private scanListener: ScanListener | undefined;
  private scanSwitch = this.createScanSwitch();

  constructor(private readonly radio: Ble) {
    radio.on('seen', device => {
      this.deviceNames.set(device.id, device.name);
      this.scanListener?.(device);
    });
    radio.on('value', ({ id, service, characteristic, value }) =>
      this.monitors.get([id, service, characteristic].join())?.listeners.forEach(listener => listener(value)),
    );
    radio.on('disconnected', ({ id }) => this.onLinkEnded(id));
    radio.on('state', state => state !== 'PoweredOn' && this.onScanFailed(new Error(`Bluetooth: ${state}`)));
    // A phone that is put away stops the timers that would end a scan: it would go on for hours, and nobody looks.
    appInBackground.onChange(() => this.updateScan());
  }

  state(): Promise<BleEvents['state']> {
    return this.radio.state();
  }

  onState(listener: (state: BleEvents['state']) => void): Subscription {
    return { remove: this.radio.on('state', listener) };
  }

  private createScanSwitch(): RadioSwitch {
    const newSwitch: RadioSwitch = new RadioSwitch(
      on => (on ? this.radio.scan() : this.radio.stopScan()),
      error => newSwitch === this.scanSwitch && this.onScanFailed(error),
    );
    return newSwitch;
  }

  private onScanFailed(error: Error): void {
    const { scanListener } = this;
    this.scanListener = undefined;
    this.scanSwitch = this.createScanSwitch();
    scanListener?.(error);
  }

  /**
   * Looks for all devices nearby and reports every sighting, until it is stopped or reports an error. There is one scan:
   * a new one takes the place of the old. Removing the subscription ends only the scan that it belongs to.
   */
  scan(listener: ScanListener): Subscription {
    this.scanListener = listener;
    this.updateScan();
    return { remove: () => this.scanListener === listener && this.stopScan() };
  }

  /** For what a phone looks at only when a scan begins: whether the app may know the place. */
  renewScan(): void {
    this.scanSwitch.switchOnAgain();
  }

  stopScan(): void {
    this.scanListener = undefined;
    this.updateScan();
  }

  private updateScan(): void {
    this.scanSwitch.set(this.scanListener !== undefined && !appInBackground.value);
  }

  async connect(id: string, options: { mtu?: number; timeout?: number }): Promise<Peripheral> {
    const { mtu } = await this.radio.connect(id, options);
    const link = { id, name: this.deviceNames.get(id) ?? null, mtu };
    this.links.set(id, link);
    return link;
  }

  /** Whether this very link still is: another of our transports may have made one to the same device since. */
  isUp(link: Peripheral): boolean {
    return this.links.get(link.id) === link;
  }

  /** Ends a link, or an attempt at one. */
  async cancel(id: string): Promise<void> {
    await this.radio.disconnect(id);
  }

  isConnected(id: string): Promise<boolean> {
    return this.radio.isConnected(id);
  }

  /** Calls with an error when the link was lost, with none when it was ended. */
  onDisconnected(id: string, listener: (error?: Error) => void): Subscription {
    return {
      remove: this.radio.on(
        'disconnected',
        event => event.id === id && listener(event.error === undefined ? undefined : new Error(event.error)),
      ),
    };
  }

  /** All characteristics of all services, in the device's own order. */
  discover(id: string): Promise<BleCharacteristic[]> {
    return this.radio.discover(id);
  }

  read(id: string, service: string, characteristic: string): Promise<string> {
    return this.radio.read(id, service, characteristic);
  }

  async write(id: string, service: string, characteristic: string, value: string, response = true): Promise<void> {
    await this.radio.write(id, service, characteristic, value, response);
  }

  /**
   * Hears what a characteristic notifies, as Base64 text. Any number of screens can listen to one: the first switches the
   * notifications on, the last one off. An error ends the subscription. The end of the link does not: after a new one it
   * goes on as soon as any screen subscribes again.
   */
  monitorCharacteristicForDevice(
    id: string,
    service: string,
    characteristic: string,
    listener: ValueListener,
    /** Whose subscription it is, for the console. */
    tag = 'monitor',
  ): Subscription {
    const key = [id, service, characteristic].join();
    const monitor = this.monitors.get(key) ?? { notifySwitch: this.createNotifySwitch(key), listeners: new Set() };
    this.monitors.set(key, monitor);
    const safeListener: ValueListener = value => {
      try {
        listener(value);
      } catch (error) {
        console.error(`Bluetooth ${tag}`, error);
      }
    };
    monitor.listeners.add(safeListener);
    monitor.notifySwitch.set(true);
    return {
      remove: () => {
        if (monitor.listeners.delete(safeListener) && !monitor.listeners.size) monitor.notifySwitch.set(false);
      },
    };
  }

  private createNotifySwitch(key: string): RadioSwitch {
    const [id, service, characteristic] = key.split(',') as [string, string, string];
    const newSwitch: RadioSwitch = new RadioSwitch(
      on => this.radio.notify(id, service, characteristic, on),
      error => {
        const monitor = this.monitors.get(key);
        if (monitor?.notifySwitch !== newSwitch) return;
        this.monitors.delete(key);
        monitor.listeners.forEach(listener => listener(error));
      },
    );
    return newSwitch;
  }

  isNotifying(id: string, service: string, characteristic: string): boolean {
    return Boolean(this.monitors.get([id, service, characteristic].join())?.listeners.size);
  }

  /** A new link starts without notifications. */
  private onLinkEnded(id: string): void {
    this.links.delete(id);
    for (const [key, monitor] of this.monitors)
      if (key.startsWith(`${id},`)) {
        if (monitor.listeners.size) monitor.notifySwitch = this.createNotifySwitch(key);
        else this.monitors.delete(key);
      }
  }
}

export const bleCentral = new BleCentral(ble);
