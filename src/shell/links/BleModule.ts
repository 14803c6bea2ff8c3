/** The app's three ways to talk over Bluetooth, one for each service that the maker's devices offer. */
import { fromBase64, toBase64 } from '../../platform/base64';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneWire';
import { alert } from '../alerts';
import { startTimeout } from '../../platform/timers';
import { type BleCentral, bleCentral, type Peripheral } from './BleCentral';
import { hexOf } from '../bytes';
import { errorMessage } from '../errors';
import type { Subscription } from '../events';
import { t } from '../i18n';
import { readReportOrList, type Report } from './report';

interface ServiceEntry {
  uuid: string;
  isPrimary: boolean;
  characteristicsCount: number;
  characteristics: Record<string, Omit<BleCharacteristic, 'service'> & { isNotifying: boolean; value: string | null }>;
}
/** By UUID, in the device's own order. */
export type ServiceMap = Record<string, ServiceEntry>;

export interface WifiSettings {
  name: string;
  pwd: string;
  /** Row of the table of time zones. */
  utc: number;
  city: string;
}

const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const bytesOf = (text: string) => new TextEncoder().encode(text);
const bytesOfHex = (hex: string) => (hex.replace(/\s/g, '').match(/..?/g) ?? []).map(pair => parseInt(pair, 16));

/** What goes out, to the byte. */
export const bleTexts = {
  /** Which product is this? The only text whose time is in milliseconds. */
  prdt: (time: number) => `{"method":"prdt","type":"get","time":${time}}`,
  wificfg: ({ name, pwd, utc, city }: WifiSettings) =>
    `{"method":"wificfg","param":{"ssid":${JSON.stringify(name)},"password":${JSON.stringify(pwd)},"utc":${utc},"city":${JSON.stringify(city)}},"time":1}`,
};

interface Variant {
  service: string;
  /** Read and written. */
  characteristic: string;
  notify: string;
  connectOptions: { mtu?: number; timeout?: number };
  /** The bytes of one `write`. */
  encode: (text: string) => Iterable<number>;
  /** `connect` refuses a second attempt, clears the way first and ends the link when a later step fails. */
  guarded?: true;
  /** When `connect` is done, and with what. */
  connectResult: 'link' | 'discovered link' | 'services';
}

const variants = {
  BluetoothManager: {
    service: uuid('ae00'),
    characteristic: uuid('ae10'),
    notify: uuid('ae04'),
    connectOptions: { timeout: 10_000 },
    encode: bytesOfHex,
    guarded: true,
    connectResult: 'discovered link',
  },
  BleModuleYinXiang: {
    service: uuid('a7f0'),
    characteristic: uuid('a7f1'),
    notify: uuid('a7f3'),
    connectOptions: { mtu: 512 },
    encode: () => bytesOf(bleTexts.prdt(Date.now())),
    connectResult: 'link',
  },
  BleModuleDianYuan: {
    service: uuid('a8f0'),
    characteristic: uuid('a8f1'),
    notify: uuid('a8f3'),
    connectOptions: { mtu: 512 },
    encode: bytesOf,
    connectResult: 'services',
  },
} satisfies Record<string, Variant>;

/** Property of a characteristic, and the two lists that name the characteristics that have it. */
const characteristicLists = [
  ['isReadable', 'readServiceUUID', 'readCharacteristicUUID'],
  ['isWritableWithResponse', 'writeWithResponseServiceUUID', 'writeWithResponseCharacteristicUUID'],
  ['isWritableWithoutResponse', 'writeWithoutResponseServiceUUID', 'writeWithoutResponseCharacteristicUUID'],
  ['isNotifiable', 'nofityServiceUUID', 'nofityCharacteristicUUID'],
] as const;

const discoveryTimeout = 10_000;

export class BleModule<Linked extends Peripheral | ServiceMap> {
  /** The device that all reads and writes go to; kept when the link ends. */
  peripheralId = '';
  /** Name and MTU of the last link that `connect` made. */
  peripheral: Peripheral | undefined;
  /** Callers start no second connect while it is true. */
  isConnecting = false;
  /** From `scan` to `stopScan`. */
  isScaning = false;
  /** Advertised names and the ids behind them, so that a screen can reconnect without a scan. Letter case counts. */
  readonly deviceMap = new Map<string, string>();
  /** The last message that a screen has read. */
  readonly state: { message: unknown } = { message: '' };

  readServiceUUID: string[] = [];
  readCharacteristicUUID: string[] = [];
  writeWithResponseServiceUUID: string[] = [];
  writeWithResponseCharacteristicUUID: string[] = [];
  writeWithoutResponseServiceUUID: string[] = [];
  writeWithoutResponseCharacteristicUUID: string[] = [];
  nofityServiceUUID: string[] = [];
  nofityCharacteristicUUID: string[] = [];

  private attempt: { id: string; giveUp: () => void } | undefined;
  private disconnectSubscription: Subscription | undefined;
  private ownScan: Subscription | undefined;
  private ownMonitors: Subscription[] = [];

  constructor(
    readonly variant: Variant,
    readonly manager: BleCentral,
  ) {}

  async isBluetoothOn(): Promise<boolean> {
    return (await this.manager.state()) === 'PoweredOn';
  }

  async fetchServicesAndCharacteristicsForDevice({ id }: { id: string }): Promise<ServiceMap> {
    const services: ServiceMap = {};
    for (const { service, ...characteristic } of await this.manager.discover(id)) {
      const entry = (services[service] ??= {
        uuid: service,
        isPrimary: true,
        characteristicsCount: 0,
        characteristics: {},
      });
      entry.characteristicsCount++;
      const isNotifying = this.manager.isNotifying(id, service, characteristic.uuid);
      entry.characteristics[characteristic.uuid] = { ...characteristic, isNotifying, value: null };
    }
    return services;
  }

  initUUID(): void {
    for (const [, services, characteristics] of characteristicLists) {
      this[services] = [];
      this[characteristics] = [];
    }
  }

  getUUID(map: ServiceMap): void {
    this.initUUID();
    for (const service of Object.values(map))
      for (const characteristic of Object.values(service.characteristics))
        for (const [property, services, characteristics] of characteristicLists)
          if (characteristic[property]) {
            this[services].push(service.uuid);
            this[characteristics].push(characteristic.uuid);
          }
  }

  /** The first device seen. The scan goes on until `stopScan`. */
  async scan(): Promise<BlePeripheral> {
    this.isScaning = true;
    const first = await new Promise<BlePeripheral | Error>(resolve => {
      this.ownScan = this.manager.scan(resolve);
    });
    if (!(first instanceof Error)) return first;
    if ((await this.manager.state()) === 'PoweredOff') this.alert(t('SC1000267'));
    throw first;
  }

  stopScan(): void {
    this.isScaning = false;
    this.manager.stopScan();
  }

  /** The slow operation itself goes on. */
  withTimeout<T>(operation: Promise<T>, ms: number, message = 'timeout'): Promise<T> {
    let stop: () => void;
    const timeout = new Promise<never>((_, reject) => {
      stop = startTimeout(ms, () => reject(new Error(message)));
    });
    return Promise.race([operation, timeout]).finally(() => stop());
  }

  async connect(id: string, name?: string): Promise<Linked> {
    const { guarded, connectResult } = this.variant;
    if (guarded && this.isConnecting) throw new Error('connect in progress');
    this.isConnecting = true;
    try {
      if (guarded) await this.endOldConnection(id);
      const peripheral = await this.link(id);
      this.peripheral = peripheral;
      this.peripheralId = peripheral.id;
      if (name !== undefined) this.deviceMap.set(name, peripheral.id);
      if (guarded) this.watchForDisconnect(peripheral.id);
      const discovering = this.discover(peripheral);
      if (connectResult === 'link') {
        discovering.catch((error: unknown) => console.warn('Bluetooth discovery', error));
        return peripheral as Linked;
      }
      const services = await discovering;
      return (connectResult === 'services' ? services : peripheral) as Linked;
    } catch (error) {
      this.isConnecting = false;
      if (guarded) await this.manager.cancel(id).catch(() => undefined);
      throw error;
    }
  }

  private async endOldConnection(id: string): Promise<void> {
    this.stopScan();
    this.disconnectSubscription?.remove();
    await this.manager.cancel(id).catch(() => undefined);
  }

  /** A link that comes up after its screen has closed (and called `disconnect`) is ended at once. */
  private async link(id: string): Promise<Peripheral> {
    let giveUp!: () => void;
    const givenUp = new Promise<never>((_, reject) => {
      giveUp = () => reject(new Error('disconnected while connecting'));
    });
    const attempt = (this.attempt = { id, giveUp });
    const connecting = this.manager.connect(id, this.variant.connectOptions);
    try {
      return await Promise.race([connecting, givenUp]);
    } catch (error) {
      // Unless a newer attempt at the same device wants the link.
      connecting.then(() => (this.attempt?.id === id ? undefined : this.manager.cancel(id))).catch(() => undefined);
      throw error;
    } finally {
      if (this.attempt === attempt) this.attempt = undefined;
    }
  }

  private watchForDisconnect(id: string): void {
    this.disconnectSubscription = this.manager.onDisconnected(id, error => {
      this.disconnectSubscription?.remove();
      this.isConnecting = false;
      console.log('Bluetooth link ended', error ?? '');
    });
  }

  private async discover(peripheral: Peripheral): Promise<ServiceMap> {
    try {
      const discovery = this.fetchServicesAndCharacteristicsForDevice(peripheral);
      const services = await (this.variant.guarded
        ? this.withTimeout(discovery, discoveryTimeout, 'discoverAllServicesAndCharacteristics timeout')
        : discovery);
      this.getUUID(services);
      return services;
    } finally {
      this.isConnecting = false;
    }
  }

  /** Ends the link, and an attempt at one that is still under way. */
  async disconnect(): Promise<void> {
    const { attempt } = this;
    if (attempt) {
      attempt.giveUp();
      await this.manager.cancel(attempt.id).catch(() => undefined);
    }
    if (this.peripheralId && this.peripheralId !== attempt?.id) await this.manager.cancel(this.peripheralId);
  }

  /** Ends this object's own scan, link and listeners. The radio is everybody's: what others do there goes on. */
  destroy(): void {
    const { attempt, peripheral, manager } = this;
    this.isScaning = false;
    for (const subscription of [this.ownScan, this.disconnectSubscription, ...this.ownMonitors.splice(0)])
      subscription?.remove();
    attempt?.giveUp();
    for (const link of [attempt, peripheral && manager.isUp(peripheral) ? peripheral : undefined])
      if (link) manager.cancel(link.id).catch(() => undefined);
  }

  /** The id behind an advertised name, while it is connected. */
  async isConnected(name: string): Promise<string | null> {
    const id = this.deviceMap.get(name);
    if (id === undefined) return null;
    return (await this.manager.isConnected(id).catch(() => false)) ? id : null;
  }

  /** Signed values: a byte from 0x80 on comes out below zero. */
  base64to2(text: string): number[] {
    return Array.from(Int8Array.from(fromBase64(text)));
  }

  bytes2Str(bytes: readonly number[]): string {
    return hexOf(bytes);
  }

  binary_to_base64(bytes: Iterable<number>): string {
    return toBase64(bytes);
  }

  hexStrToBinaryToBase64(hex: string): string {
    return toBase64(bytesOfHex(hex));
  }

  /** High and low byte of the sum of all bytes, which are written as pairs of hex digits with a blank between. */
  crcH(bytes: string): string {
    return hexOf([sumOfBytes(bytes) >> 8]);
  }

  crcL(bytes: string): string {
    return hexOf([sumOfBytes(bytes)]);
  }

  /** The bytes that a text is sent as. Chinese characters come out in capital digits. */
  stringtoHex(text: string): string {
    return Array.from(text, letter => {
      const hex = hexOf(bytesOf(letter));
      return letter >= '\u4e00' && letter <= '\u9fa5' ? hex.toUpperCase() : hex;
    }).join('');
  }

  /** The next notified value. After an error it waits for ever. */
  monitor(): Promise<string> {
    const { service, notify } = this.variant;
    return new Promise(resolve => {
      this.ownMonitors.push(
        this.manager.monitorCharacteristicForDevice(this.peripheralId, service, notify, value => {
          if (value instanceof Error) alert(`Error at receiving data from device${value.message}`);
          else resolve(hexOf(fromBase64(value)));
        }),
      );
    });
  }

  /**
   * Hears the JSON texts that the device notifies. What is none is dropped; a failed subscription is a line on the
   * console.
   */
  monitorMessages(listener: (message: Report) => void, tag?: string, onList?: (list: unknown[]) => void): Subscription {
    const { service, notify } = this.variant;
    return this.manager.monitorCharacteristicForDevice(
      this.peripheralId,
      service,
      notify,
      value => {
        if (value instanceof Error) return console.warn('Bluetooth notifications', value);
        const message = readReportOrList(fromBase64(value), 'a Bluetooth device');
        if (!message) return;
        this.readMessage(message);
        if (Array.isArray(message)) onList?.(message);
        else listener(message);
      },
      tag,
    );
  }

  readMessage(message: unknown): void {
    this.state.message = message;
  }

  /** A failure raises an alert, unless nobody wants the answer any more. */
  async read(isWanted = () => true): Promise<string> {
    const { service, characteristic } = this.variant;
    try {
      return hexOf(fromBase64(await this.manager.read(this.peripheralId, service, characteristic)));
    } catch (error) {
      if (isWanted()) this.alert(`read fail: ${errorMessage(error)}`);
      throw error;
    }
  }

  /** One whole text or frame: hex digits to the binary-frame speakers, the product query whatever the text on provisioning. */
  write(text = ''): Promise<void> {
    return this.send(this.variant.encode(text));
  }

  /** Puts the device on a Wi-Fi network. Never logged: it holds the password. */
  writeNT(wifi: WifiSettings): Promise<void> {
    return this.send(bytesOf(bleTexts.wificfg(wifi)));
  }

  private send(bytes: Iterable<number>): Promise<void> {
    const { service, characteristic } = this.variant;
    return this.manager.write(this.peripheralId, service, characteristic, toBase64(bytes));
  }

  async writeWithoutResponse(hex: string, index: number): Promise<void> {
    const service = this.writeWithoutResponseServiceUUID[index] ?? '';
    const characteristic = this.writeWithoutResponseCharacteristicUUID[index] ?? '';
    try {
      await this.manager.write(this.peripheralId, service, characteristic, toBase64(bytesOfHex(hex)), false);
    } catch (error) {
      this.alert(`writeWithoutResponse fail: ${JSON.stringify({ message: errorMessage(error) })}`);
      throw error;
    }
  }

  alert(text: string): void {
    alert(t('SC1000268'), text, [{ text: t('SC1000269') }]);
  }
}

const sumOfBytes = (bytes: string) => bytes.split(' ').reduce((sum, byte) => sum + parseInt(byte, 16), 0);

/** Speakers that speak binary frames. */
export const BluetoothManager = new BleModule<Peripheral>(variants.BluetoothManager, bleCentral);
/** Devices being put on Wi-Fi over Bluetooth, and speakers that speak JSON. */
export const BleModuleYinXiang = new BleModule<Peripheral>(variants.BleModuleYinXiang, bleCentral);
/** Power supplies, PWM generators and the masters of group control. */
export const BleModuleDianYuan = new BleModule<ServiceMap>(variants.BleModuleDianYuan, bleCentral);
