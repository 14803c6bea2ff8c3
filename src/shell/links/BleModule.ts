/** The app's three Bluetooth clients, one for each GATT service that devices offer. */
import { fromBase64, toBase64 } from '../../platform/base64';
import type { BleCharacteristic, BlePeripheral } from '../../platform/phoneProtocol';
import { alert } from '../alerts';
import { startTimeout } from '../../platform/timers';
import { type BleCentral, bleCentral, type Peripheral } from './BleCentral';
import { createNotificationReader } from './createNotificationReader';
import { formatHex, parseHex } from '../bytes';
import { errorMessage } from '../errors';
import type { Subscription } from '../events';
import { t } from '../i18n';
import { parseReportOrList, type Report } from './report';

interface ServiceEntry {
  uuid: string;
  isPrimary: boolean;
  characteristicsCount: number;
  characteristics: Record<string, Omit<BleCharacteristic, 'service'> & { isNotifying: boolean; value: string | null }>;
}
/** The services of a device by UUID, in the device's order. */
export type ServiceMap = Record<string, ServiceEntry>;

export interface WifiSettings {
  name: string;
  pwd: string;
  /** The position of the time zone in the app's table of time zones. */
  utc: number;
  city: string;
}

const expandUuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`;
const encodeText = (text: string) => new TextEncoder().encode(text);

/** Messages to devices, exact to the byte. */
export const bleTexts = {
  /** Queries the type of product. `time` is in Unix milliseconds, unlike in all other messages. */
  prdt: (time: number) => `{"method":"prdt","type":"get","time":${time}}`,
  /** Sends the Wi-Fi settings to a new device. */
  wificfg: ({ name, pwd, utc, city }: WifiSettings) =>
    `{"method":"wificfg","param":{"ssid":${JSON.stringify(name)},"password":${JSON.stringify(pwd)},"utc":${utc},"city":${JSON.stringify(city)}},"time":1}`,
};

interface Variant {
  service: string;
  /** For reads and writes. */
  characteristic: string;
  /** For notifications. */
  notify: string;
  connectOptions: { mtu?: number; timeout?: number };
  /** Returns the bytes that `write` sends. */
  encode: (text: string) => Iterable<number>;
  /**
   * Only one attempt to connect may run at a time. `connect` rejects a second one, ends an old connection first, and
   * disconnects after a failure.
   */
  isExclusive?: true;
  /**
   * What `connect` resolves to: the device as soon as it is connected ("link"), the device once its services are known
   * ("discovered link"), or the services.
   */
  connectResult: 'link' | 'discovered link' | 'services';
}

const variants = {
  BluetoothManager: {
    service: expandUuid('ae00'),
    characteristic: expandUuid('ae10'),
    notify: expandUuid('ae04'),
    connectOptions: { timeout: 10_000 },
    encode: parseHex,
    isExclusive: true,
    connectResult: 'discovered link',
  },
  BleModuleYinXiang: {
    service: expandUuid('a7f0'),
    characteristic: expandUuid('a7f1'),
    notify: expandUuid('a7f3'),
    connectOptions: { mtu: 512 },
    encode: () => encodeText(bleTexts.prdt(Date.now())),
    connectResult: 'link',
  },
  BleModuleDianYuan: {
    service: expandUuid('a8f0'),
    characteristic: expandUuid('a8f1'),
    notify: expandUuid('a8f3'),
    connectOptions: { mtu: 512 },
    encode: encodeText,
    connectResult: 'services',
  },
} satisfies Record<string, Variant>;

/**
 * For each property of a characteristic: the two fields of `BleModule` that list the services and the characteristics
 * with this property.
 */
const characteristicLists = [
  ['isReadable', 'readServiceUUID', 'readCharacteristicUUID'],
  ['isWritableWithResponse', 'writeWithResponseServiceUUID', 'writeWithResponseCharacteristicUUID'],
  ['isWritableWithoutResponse', 'writeWithoutResponseServiceUUID', 'writeWithoutResponseCharacteristicUUID'],
  ['isNotifiable', 'nofityServiceUUID', 'nofityCharacteristicUUID'],
] as const;

/** How long a device may take to list its services, in ms. Only for speakers with the binary protocol. */
const discoveryTimeout = 10_000;

export class BleModule<Linked extends Peripheral | ServiceMap> {
  /** The ID of the device for all reads and writes. It stays the same after a disconnect. */
  peripheralId = '';
  /** The last device that `connect` has connected to. */
  peripheral: Peripheral | undefined;
  /**
   * True from the start of `connect` until the device's services are known, or until connecting fails. Don't call
   * `connect` during this time.
   */
  isConnecting = false;
  /** Whether `scan` was called, and not yet `stopScan`. */
  isScaning = false;
  /** Device IDs by advertised name, so that a screen can reconnect without a scan. Names are case-sensitive. */
  readonly deviceMap = new Map<string, string>();
  /** The last message that was passed to `readMessage`. */
  readonly state: { message: unknown } = { message: '' };

  readServiceUUID: string[] = [];
  readCharacteristicUUID: string[] = [];
  writeWithResponseServiceUUID: string[] = [];
  writeWithResponseCharacteristicUUID: string[] = [];
  writeWithoutResponseServiceUUID: string[] = [];
  writeWithoutResponseCharacteristicUUID: string[] = [];
  nofityServiceUUID: string[] = [];
  nofityCharacteristicUUID: string[] = [];

  private attempt: { id: string; abort: () => void } | undefined;
  private disconnectSubscription: Subscription | undefined;
  private scanSubscription: Subscription | undefined;
  private monitorSubscriptions: Subscription[] = [];

  constructor(
    readonly variant: Variant,
    readonly manager: BleCentral,
  ) {}

  async isBluetoothOn(): Promise<boolean> {
    return (await this.manager.state()) === 'PoweredOn';
  }

  async fetchServicesAndCharacteristicsForDevice({ id }: { id: string }): Promise<ServiceMap> {
    const services: ServiceMap = {};
    for (const { service, ...characteristic } of await this.manager.discoverCharacteristics(id)) {
      services[service] ??= { uuid: service, isPrimary: true, characteristicsCount: 0, characteristics: {} };
      const entry = services[service];
      entry.characteristicsCount++;
      const isNotifying = this.manager.isNotifying(id, service, characteristic.uuid);
      entry.characteristics[characteristic.uuid] = { ...characteristic, isNotifying, value: null };
    }
    return services;
  }

  /** Empties the lists of services and characteristics. Despite its name, it initializes no UUID. */
  initUUID(): void {
    for (const [, serviceList, characteristicList] of characteristicLists) {
      this[serviceList] = [];
      this[characteristicList] = [];
    }
  }

  /** Fills the lists of services and characteristics. */
  getUUID(map: ServiceMap): void {
    this.initUUID();
    for (const service of Object.values(map))
      for (const characteristic of Object.values(service.characteristics))
        for (const [property, serviceList, characteristicList] of characteristicLists)
          if (characteristic[property]) {
            this[serviceList].push(service.uuid);
            this[characteristicList].push(characteristic.uuid);
          }
  }

  /** Resolves to the first device found. The scan continues until `stopScan`. */
  async scan(): Promise<BlePeripheral> {
    this.isScaning = true;
    const first = await new Promise<BlePeripheral | Error>(resolve => {
      this.scanSubscription = this.manager.scan(resolve);
    });
    if (!(first instanceof Error)) return first;
    if ((await this.manager.state()) === 'PoweredOff') this.alert(t('SC1000267'));
    throw first;
  }

  stopScan(): void {
    this.isScaning = false;
    this.manager.stopScan();
  }

  /** Settles like `operation`, but rejects if it takes longer than `ms`. The operation itself isn't canceled. */
  withTimeout<T>(operation: Promise<T>, ms: number, message = 'timeout'): Promise<T> {
    let stop: () => void;
    const timeout = new Promise<never>((_, reject) => {
      stop = startTimeout(ms, () => reject(new Error(message)));
    });
    return Promise.race([operation, timeout]).finally(() => stop());
  }

  /**
   * Connects to a device and searches for its services. With a `name`, adds the device to `deviceMap`. The options
   * `isExclusive` and `connectResult` of `Variant` explain the differences between the three clients.
   */
  async connect(id: string, name?: string): Promise<Linked> {
    const { isExclusive, connectResult } = this.variant;
    if (isExclusive && this.isConnecting) throw new Error('connect in progress');
    this.isConnecting = true;
    try {
      if (isExclusive) await this.endOldConnection(id);
      const peripheral = await this.connectPeripheral(id);
      this.peripheral = peripheral;
      this.peripheralId = peripheral.id;
      if (name !== undefined) this.deviceMap.set(name, peripheral.id);
      if (isExclusive) this.watchForDisconnect(peripheral.id);
      // `discoverServices` also resets `isConnecting`, whether the search succeeds or fails.
      const discovering = this.discoverServices(peripheral);
      if (connectResult === 'link') {
        discovering.catch((error: unknown) => console.warn('Bluetooth discovery', error));
        return peripheral as Linked;
      }
      const services = await discovering;
      return (connectResult === 'services' ? services : peripheral) as Linked;
    } catch (error) {
      this.isConnecting = false;
      if (isExclusive) await this.manager.disconnect(id).catch(() => undefined);
      throw error;
    }
  }

  private async endOldConnection(id: string): Promise<void> {
    this.stopScan();
    this.disconnectSubscription?.remove();
    await this.manager.disconnect(id).catch(() => undefined);
  }

  /**
   * Rejects if `disconnect` is called meanwhile, for example because the screen has closed. If the phone then connects
   * anyway, the connection is ended at once.
   */
  private async connectPeripheral(id: string): Promise<Peripheral> {
    let abort!: () => void;
    const aborted = new Promise<never>((_, reject) => {
      abort = () => reject(new Error('disconnected while connecting'));
    });
    const attempt = { id, abort };
    this.attempt = attempt;
    const connecting = this.manager.connect(id, this.variant.connectOptions);
    try {
      return await Promise.race([connecting, aborted]);
    } catch (error) {
      // If the phone connects after all, disconnect it, unless a newer attempt connects to the same device.
      const disconnectIfUnwanted = async () => {
        if (this.attempt?.id !== id) await this.manager.disconnect(id);
      };
      connecting.then(disconnectIfUnwanted).catch(() => undefined);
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

  /** Fills the lists of services and characteristics. After that, `connect` can be called again. */
  private async discoverServices(peripheral: Peripheral): Promise<ServiceMap> {
    try {
      let discovery = this.fetchServicesAndCharacteristicsForDevice(peripheral);
      if (this.variant.isExclusive)
        discovery = this.withTimeout(discovery, discoveryTimeout, 'discoverAllServicesAndCharacteristics timeout');
      const services = await discovery;
      this.getUUID(services);
      return services;
    } finally {
      this.isConnecting = false;
    }
  }

  /** Ends the connection, or the attempt to connect. */
  async disconnect(): Promise<void> {
    const { attempt } = this;
    if (attempt) {
      attempt.abort();
      await this.manager.disconnect(attempt.id).catch(() => undefined);
    }
    const isAlreadyDisconnected = this.peripheralId === attempt?.id;
    if (this.peripheralId && !isAlreadyDisconnected) await this.manager.disconnect(this.peripheralId);
  }

  /** Ends the scan, connection and subscriptions of this object. Those of other `BleModule`s continue. */
  destroy(): void {
    const { attempt, peripheral, manager } = this;
    this.isScaning = false;
    this.scanSubscription?.remove();
    this.disconnectSubscription?.remove();
    for (const subscription of this.monitorSubscriptions.splice(0)) subscription.remove();
    attempt?.abort();
    const disconnect = (id: string) => void manager.disconnect(id).catch(() => undefined);
    // Another `BleModule` may have connected to the same device since.
    const isConnected = peripheral !== undefined && manager.isCurrentConnection(peripheral);
    if (attempt) disconnect(attempt.id);
    if (isConnected) disconnect(peripheral.id);
  }

  /**
   * Resolves to the ID of the device with this advertised name, or to `null` if it isn't connected. Not to a boolean,
   * despite its name.
   */
  async isConnected(name: string): Promise<string | null> {
    const id = this.deviceMap.get(name);
    if (id === undefined) return null;
    return (await this.manager.isConnected(id).catch(() => false)) ? id : null;
  }

  /** Returns signed bytes: 0x80 and above become negative numbers. */
  base64to2(text: string): number[] {
    return Array.from(Int8Array.from(fromBase64(text)));
  }

  /** Returns hex digits. */
  bytes2Str(bytes: readonly number[]): string {
    return formatHex(bytes);
  }

  binary_to_base64(bytes: Iterable<number>): string {
    return toBase64(bytes);
  }

  hexStrToBinaryToBase64(hex: string): string {
    return toBase64(parseHex(hex));
  }

  /** The high byte of the sum of all bytes, as hex digits. `bytes` are pairs of hex digits, separated by spaces. */
  crcH(bytes: string): string {
    return formatHex([sumHexBytes(bytes) >> 8]);
  }

  /** The low byte of the sum of all bytes, as hex digits. `bytes` are pairs of hex digits, separated by spaces. */
  crcL(bytes: string): string {
    return formatHex([sumHexBytes(bytes)]);
  }

  /** Returns the UTF-8 bytes as hex digits, in upper case for Chinese characters and in lower case for all others. */
  stringtoHex(text: string): string {
    return Array.from(text, letter => {
      const hex = formatHex(encodeText(letter));
      return letter >= '\u4e00' && letter <= '\u9fa5' ? hex.toUpperCase() : hex;
    }).join('');
  }

  /** Resolves to the next notified value, as hex digits. After an error it shows an alert and never resolves. */
  monitor(): Promise<string> {
    const { service, notify } = this.variant;
    return new Promise(resolve => {
      this.monitorSubscriptions.push(
        this.manager.monitorCharacteristicForDevice(this.peripheralId, service, notify, value => {
          if (value instanceof Error) alert(`Error at receiving data from device${value.message}`);
          else resolve(formatHex(fromBase64(value)));
        }),
      );
    });
  }

  /**
   * Calls `listener` with each JSON object that the device notifies, and `onList` with each list. Logs messages that
   * can't be parsed, and an error that ends the subscription.
   */
  monitorMessages(listener: (message: Report) => void, tag?: string, onList?: (list: unknown[]) => void): Subscription {
    const { service, notify } = this.variant;
    const readNotification = createNotificationReader(parseReportOrList);
    return this.manager.monitorCharacteristicForDevice(
      this.peripheralId,
      service,
      notify,
      value => {
        if (value instanceof Error) return console.warn('Bluetooth notifications', value);
        const message = readNotification(value);
        if (!message) return;
        this.readMessage(message);
        if (Array.isArray(message)) onList?.(message);
        else listener(message);
      },
      tag,
    );
  }

  /** Stores the latest message in `state`. Despite its name, it reads nothing from the device. */
  readMessage(message: unknown): void {
    this.state.message = message;
  }

  /**
   * Resolves to the characteristic's value, as hex digits. If the read fails, shows an alert, but only if `isWanted`
   * returns true then.
   */
  async read(isWanted = () => true): Promise<string> {
    const { service, characteristic } = this.variant;
    try {
      return formatHex(fromBase64(await this.manager.read(this.peripheralId, service, characteristic)));
    } catch (error) {
      if (isWanted()) this.alert(`read fail: ${errorMessage(error)}`);
      throw error;
    }
  }

  /**
   * Sends one complete message. For `BluetoothManager`, `text` is a frame as hex digits. `BleModuleYinXiang` sends the
   * query for the type of product instead, whatever `text` says.
   */
  write(text = ''): Promise<void> {
    return this.writeBytes(this.variant.encode(text));
  }

  /** Sends the Wi-Fi settings to the device. Never log this message, because it contains the password. */
  writeNT(wifi: WifiSettings): Promise<void> {
    return this.writeBytes(encodeText(bleTexts.wificfg(wifi)));
  }

  private writeBytes(bytes: Iterable<number>): Promise<void> {
    const { service, characteristic } = this.variant;
    return this.manager.write(this.peripheralId, service, characteristic, toBase64(bytes));
  }

  /** `index` is a position in `writeWithoutResponseCharacteristicUUID`. */
  async writeWithoutResponse(hex: string, index: number): Promise<void> {
    const service = this.writeWithoutResponseServiceUUID[index] ?? '';
    const characteristic = this.writeWithoutResponseCharacteristicUUID[index] ?? '';
    try {
      await this.manager.write(this.peripheralId, service, characteristic, toBase64(parseHex(hex)), false);
    } catch (error) {
      this.alert(`writeWithoutResponse fail: ${JSON.stringify({ message: errorMessage(error) })}`);
      throw error;
    }
  }

  alert(text: string): void {
    alert(t('SC1000268'), text, [{ text: t('SC1000269') }]);
  }
}

const sumHexBytes = (bytes: string) => bytes.split(' ').reduce((sum, byte) => sum + parseInt(byte, 16), 0);

/** For speakers with the binary protocol. */
export const BluetoothManager = new BleModule<Peripheral>(variants.BluetoothManager, bleCentral);
/** "Speaker". For speakers with the JSON protocol, and for sending Wi-Fi settings to new devices. */
export const BleModuleYinXiang = new BleModule<Peripheral>(variants.BleModuleYinXiang, bleCentral);
/** "Power supply". For power supplies, PWM generators, and the masters of supplies. */
export const BleModuleDianYuan = new BleModule<ServiceMap>(variants.BleModuleDianYuan, bleCentral);
