/** The phone's Bluetooth radio, which all open screens share. */
import { appInBackground } from '../../platform/appState';
import { startTimeout } from '../../platform/timers';
import { ble } from '../../platform/network/ble';
import type { Ble, BleEvents } from '../../platform/network/ble';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneProtocol';
import { asError } from '../errors';
import type { Subscription } from '../events';

/** A connected Bluetooth device. */
export interface Peripheral {
  id: string;
  name: string | null;
  /**
   * The maximum transmission unit, in bytes. One write can contain three bytes less. On an iPhone, this is the largest
   * value that Bluetooth allows, because iPhones split longer writes themselves.
   */
  mtu: number;
}

/**
 * Switches one function of the radio on and off, such as the scan. Each change waits until the previous one has
 * finished. If the function is switched off and on again at once, nothing is done, because phones block apps that start
 * a scan every few seconds.
 */
class RadioSwitch {
  private isOn = false;
  private shouldBeOn = false;
  private isSwitching = false;

  constructor(
    private readonly switchTo: (on: boolean) => Promise<unknown>,
    /** Runs when the function couldn't be switched on. */
    private readonly onSwitchOnFailed: (error: Error) => unknown,
  ) {}

  requestState(on: boolean): void {
    this.shouldBeOn = on;
    if (this.isSwitching) return;
    this.isSwitching = true;
    void this.switchToRequestedState();
  }

  /** Switches the function on again if it should be on. */
  restart(): void {
    // With this value, `requestState` switches the function on although it is already on.
    this.isOn = false;
    this.requestState(this.shouldBeOn);
  }

  private async switchToRequestedState(): Promise<void> {
    // Let the current task finish first, because it may change `shouldBeOn` again.
    await Promise.resolve();
    while (this.isOn !== this.shouldBeOn) {
      const to = this.shouldBeOn;
      try {
        await this.switchTo(to);
        this.isOn = to;
      } catch (error) {
        if (to) {
          this.shouldBeOn = false;
          this.onSwitchOnFailed(asError(error));
        } else {
          // The function is off already, because the device or the radio is disconnected.
          this.isOn = false;
        }
      }
    }
    this.isSwitching = false;
  }
}

/** How long a device may take to list its services, in ms. Some iPhones have needed 14 s. */
const discoveryTimeout = 20_000;

/** The key of a characteristic in `monitors`. */
const monitorKey = (id: string, service: string, characteristic: string) => [id, service, characteristic].join();

type ScanListener = (device: BlePeripheral | Error) => void;
type ValueListener = (value: string | Error) => void;
interface Monitor {
  notifySwitch: RadioSwitch;
  listeners: Set<ValueListener>;
}

export class BleCentral {
  private readonly deviceNames = new Map<string, string | null>();
  private readonly connections = new Map<string, Peripheral>();
  private readonly monitors = new Map<string, Monitor>();
  /** For each device: how often it has sent a notification, confirmed a write or listed its services. */
  private readonly replyCounts = new Map<string, number>();
  /** The devices whose last connection was ended because they didn't reply. */
  private readonly silentIds = new Set<string>();
  private scanListener: ScanListener | undefined;
  private scanSwitch = this.createScanSwitch();

  constructor(private readonly radio: Ble) {
    radio.on('seen', seen => {
      // `localName` is the name that the device advertises. After a first connection, an iPhone sets `name` to the name
      // that is stored in the device, which may be different.
      const device = { ...seen, name: seen.localName || seen.name };
      this.deviceNames.set(device.id, device.name);
      this.scanListener?.(device);
    });
    radio.on('value', ({ id, service, characteristic, value }) => {
      this.countReply(id);
      const monitor = this.monitors.get(monitorKey(id, service, characteristic));
      monitor?.listeners.forEach(listener => listener(value));
    });
    radio.on('disconnected', ({ id }) => this.forgetConnection(id));
    radio.on('state', state => {
      if (state !== 'PoweredOn') this.endFailedScan(new Error(`Bluetooth: ${state}`));
    });
    // Stop the scan while the app is in the background. Timers can't do this, because they stop there too, so a scan
    // could run for hours.
    appInBackground.onChange(() => this.updateScan());
  }

  state(): Promise<BleEvents['state']> {
    return this.radio.getState();
  }

  onStateChange(listener: (state: BleEvents['state']) => void): Subscription {
    return { remove: this.radio.on('state', listener) };
  }

  private createScanSwitch(): RadioSwitch {
    const switchScan = (on: boolean) => (on ? this.radio.scan() : this.radio.stopScan());
    const endScanOnFailure = (error: Error) => {
      const isStillInUse = newSwitch === this.scanSwitch;
      if (isStillInUse) this.endFailedScan(error);
    };
    const newSwitch = new RadioSwitch(switchScan, endScanOnFailure);
    return newSwitch;
  }

  /**
   * Ends the scan and passes the error to its listener. The next scan gets a new switch, so that late errors of the
   * old switch don't affect it.
   */
  private endFailedScan(error: Error): void {
    const { scanListener } = this;
    this.scanListener = undefined;
    this.scanSwitch = this.createScanSwitch();
    scanListener?.(error);
  }

  /**
   * Scans for all devices nearby, and calls the listener each time a device is seen. After an error, the listener gets
   * the error and the scan ends. There is only one scan, so a new listener replaces the previous one. Removing a
   * replaced listener has no effect.
   */
  scan(listener: ScanListener): Subscription {
    this.scanListener = listener;
    this.updateScan();
    return {
      remove: () => {
        if (this.scanListener === listener) this.stopScan();
      },
    };
  }

  /**
   * Call this when the user has allowed access to the location. Older Android versions check this permission only when
   * a scan starts.
   */
  restartScan(): void {
    this.scanSwitch.restart();
  }

  stopScan(): void {
    this.scanListener = undefined;
    this.updateScan();
  }

  private updateScan(): void {
    const shouldScan = this.scanListener !== undefined && !appInBackground.value;
    this.scanSwitch.requestState(shouldScan);
  }

  async connect(id: string, options: { mtu?: number; timeout?: number }): Promise<Peripheral> {
    const { mtu } = await this.radio.connect(id, options);
    const peripheral = { id, name: this.deviceNames.get(id) ?? null, mtu };
    this.connections.set(id, peripheral);
    this.silentIds.delete(id);
    return peripheral;
  }

  /** Whether this connection still exists. Another `BleModule` may have connected to the same device since. */
  isCurrentConnection(peripheral: Peripheral): boolean {
    return this.connections.get(peripheral.id) === peripheral;
  }

  /** Ends a connection, or an attempt to connect. */
  async disconnect(id: string): Promise<void> {
    await this.radio.disconnect(id);
  }

  isConnected(id: string): Promise<boolean> {
    return this.radio.isConnected(id);
  }

  /** Calls the listener with an error if the connection was lost, and without one if it was ended on purpose. */
  onDisconnected(id: string, listener: (error?: Error) => void): Subscription {
    const stopListening = this.radio.on('disconnected', event => {
      if (event.id !== id) return;
      const silenceError = this.silentIds.has(id) ? 'the device does not answer' : undefined;
      const reason = event.error ?? silenceError;
      listener(reason === undefined ? undefined : new Error(reason));
    });
    return { remove: stopListening };
  }

  /**
   * Resolves to all characteristics of all services, in the device's order. Some phones never finish this search, and
   * on Android, all other requests then wait for the search. So if the device doesn't reply to anything within the
   * `discoveryTimeout`, the connection is ended.
   */
  async discoverCharacteristics(id: string): Promise<BleCharacteristic[]> {
    const replyCountAtStart = this.replyCounts.get(id);
    const stopTimeout = startTimeout(discoveryTimeout, () => {
      const hasReplied = this.replyCounts.get(id) !== replyCountAtStart;
      if (hasReplied) return;
      this.silentIds.add(id);
      this.radio.disconnect(id).catch(() => undefined);
    });
    const characteristics = await this.radio.discoverCharacteristics(id).finally(stopTimeout);
    // Another search for the same device may be waiting, because Android runs one after the other. Its timeout then
    // sees that the device has replied.
    this.countReply(id);
    return characteristics;
  }

  private countReply(id: string): void {
    this.replyCounts.set(id, (this.replyCounts.get(id) ?? 0) + 1);
  }

  read(id: string, service: string, characteristic: string): Promise<string> {
    return this.radio.read(id, service, characteristic);
  }

  async write(id: string, service: string, characteristic: string, value: string, response = true): Promise<void> {
    await this.radio.write(id, service, characteristic, value, response);
    if (response) this.countReply(id);
  }

  /**
   * Calls the listener with each value that a characteristic notifies, as Base64 text. Several screens can listen to
   * the same characteristic: the first one switches the notifications on, and the last one switches them off.
   *
   * An error ends the subscription. A disconnect only pauses it. After the reconnect, the next call for the same
   * characteristic resumes it for all screens.
   */
  monitorCharacteristicForDevice(
    id: string,
    service: string,
    characteristic: string,
    listener: ValueListener,
    /** Names the subscription in console messages. */
    tag = 'monitor',
  ): Subscription {
    const key = monitorKey(id, service, characteristic);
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
    monitor.notifySwitch.requestState(true);
    return {
      remove: () => {
        const wasListening = monitor.listeners.delete(safeListener);
        const isLast = wasListening && monitor.listeners.size === 0;
        if (isLast) monitor.notifySwitch.requestState(false);
      },
    };
  }

  private createNotifySwitch(key: string): RadioSwitch {
    const [id, service, characteristic] = key.split(',') as [string, string, string];
    const switchNotifications = (on: boolean) => this.radio.setNotifications(id, service, characteristic, on);
    const endMonitorOnFailure = (error: Error) => {
      const monitor = this.monitors.get(key);
      const isStillInUse = monitor?.notifySwitch === newSwitch;
      if (!isStillInUse) return;
      this.monitors.delete(key);
      monitor.listeners.forEach(listener => listener(error));
    };
    const newSwitch = new RadioSwitch(switchNotifications, endMonitorOnFailure);
    return newSwitch;
  }

  isNotifying(id: string, service: string, characteristic: string): boolean {
    const monitor = this.monitors.get(monitorKey(id, service, characteristic));
    return monitor !== undefined && monitor.listeners.size > 0;
  }

  private forgetConnection(id: string): void {
    this.connections.delete(id);
    // Notifications are off on a new connection. So each monitor that is still in use gets a new switch, which is off.
    for (const [key, monitor] of this.monitors) {
      const isOfThisDevice = key.startsWith(`${id},`);
      if (!isOfThisDevice) continue;
      if (monitor.listeners.size) monitor.notifySwitch = this.createNotifySwitch(key);
      else this.monitors.delete(key);
    }
  }
}

export const bleCentral = new BleCentral(ble);
