/** The phone's one Bluetooth radio, shared by all open screens. */
import { outOfSight } from '../../platform/away';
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
class Switch {
  private on = false;
  private wanted = false;
  private turning = false;

  constructor(
    private readonly turn: (on: boolean) => Promise<unknown>,
    private readonly failed: (error: Error) => unknown,
  ) {}

  set(on: boolean): void {
    this.wanted = on;
    if (this.turning) return;
    this.turning = true;
    void this.settle();
  }

  /** Switches it on once more, if it is on. */
  renew(): void {
    this.on = false;
    this.set(this.wanted);
  }

  private async settle(): Promise<void> {
    await Promise.resolve();
    while (this.on !== this.wanted) {
      const to = this.wanted;
      try {
        await this.turn(to);
      } catch (error) {
        // What cannot be switched off is off already: its link or the radio has gone.
        if (to) {
          this.wanted = false;
          this.failed(asError(error));
          continue;
        }
      }
      this.on = to;
    }
    this.turning = false;
  }
}

type Report = (seen: BlePeripheral | Error) => void;
type Value = (value: string | Error) => void;
interface Monitor {
  notifying: Switch;
  listeners: Set<Value>;
}

export class BleCentral {
  private readonly names = new Map<string, string | null>();
  private readonly links = new Map<string, Peripheral>();
  private readonly monitors = new Map<string, Monitor>();
  private report: Report | undefined;
  private scanning = this.newScan();

  constructor(private readonly radio: Ble) {
    radio.on('seen', device => {
      this.names.set(device.id, device.name);
      this.report?.(device);
    });
    radio.on('value', ({ id, service, characteristic, value }) =>
      this.monitors.get([id, service, characteristic].join())?.listeners.forEach(tell => tell(value)),
    );
    radio.on('disconnected', ({ id }) => this.forgetLink(id));
    radio.on('state', state => state !== 'PoweredOn' && this.scanEnded(new Error(`Bluetooth: ${state}`)));
    // A phone that is put away stops the timers that would end a scan: it would go on for hours, and nobody looks.
    outOfSight.onChange(() => this.scanOrRest());
  }

  state(): Promise<BleEvents['state']> {
    return this.radio.state();
  }

  onState(listener: (state: BleEvents['state']) => void): Subscription {
    return { remove: this.radio.on('state', listener) };
  }

  private newScan(): Switch {
    const own: Switch = new Switch(
      on => (on ? this.radio.scan() : this.radio.stopScan()),
      error => own === this.scanning && this.scanEnded(error),
    );
    return own;
  }

  private scanEnded(error: Error): void {
    const { report } = this;
    this.report = undefined;
    this.scanning = this.newScan();
    report?.(error);
  }

  /**
   * Looks for all devices nearby and reports every sighting, until it is stopped or reports an error. There is one scan:
   * a new one takes the place of the old. Removing the subscription ends only the scan that it belongs to.
   */
  scan(report: Report): Subscription {
    this.report = report;
    this.scanOrRest();
    return { remove: () => this.report === report && this.stopScan() };
  }

  /** For what a phone looks at only when a scan begins: whether the app may know the place. */
  renewScan(): void {
    this.scanning.renew();
  }

  stopScan(): void {
    this.report = undefined;
    this.scanOrRest();
  }

  private scanOrRest(): void {
    this.scanning.set(this.report !== undefined && !outOfSight.now);
  }

  async connect(id: string, options: { mtu?: number; timeout?: number }): Promise<Peripheral> {
    const { mtu } = await this.radio.connect(id, options);
    const link = { id, name: this.names.get(id) ?? null, mtu };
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
        gone => gone.id === id && listener(gone.error === undefined ? undefined : new Error(gone.error)),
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
    listener: Value,
    /** Whose subscription it is, for the console. */
    tag = 'monitor',
  ): Subscription {
    const key = [id, service, characteristic].join();
    const monitor = this.monitors.get(key) ?? { notifying: this.newNotifying(key), listeners: new Set() };
    this.monitors.set(key, monitor);
    const own: Value = value => {
      try {
        listener(value);
      } catch (error) {
        console.error(`Bluetooth ${tag}`, error);
      }
    };
    monitor.listeners.add(own);
    monitor.notifying.set(true);
    return {
      remove: () => {
        if (monitor.listeners.delete(own) && !monitor.listeners.size) monitor.notifying.set(false);
      },
    };
  }

  private newNotifying(key: string): Switch {
    const [id, service, characteristic] = key.split(',') as [string, string, string];
    const own: Switch = new Switch(
      on => this.radio.notify(id, service, characteristic, on),
      error => {
        const monitor = this.monitors.get(key);
        if (monitor?.notifying !== own) return;
        this.monitors.delete(key);
        monitor.listeners.forEach(tell => tell(error));
      },
    );
    return own;
  }

  isNotifying(id: string, service: string, characteristic: string): boolean {
    return Boolean(this.monitors.get([id, service, characteristic].join())?.listeners.size);
  }

  /** A new link starts without notifications. */
  private forgetLink(id: string): void {
    this.links.delete(id);
    for (const [key, monitor] of this.monitors)
      if (key.startsWith(`${id},`)) {
        if (monitor.listeners.size) monitor.notifying = this.newNotifying(key);
        else this.monitors.delete(key);
      }
  }
}

export const bleCentral = new BleCentral(ble);
