/**
 * Searches for the manufacturer's Bluetooth devices. For a speaker, it opens the speaker's screen. For a Wi-Fi module,
 * it connects, queries the product and opens the Wi-Fi form. It keeps the connection for the next screens, and receives
 * the module's replies for them.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import type { BlePeripheral } from '../../../platform/phoneProtocol';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { reloadDeviceList } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { parseNumber } from '../../kit/readings/parseNumber';
import { findSpeakerRoute } from '../../kit/phone/findSpeakerRoute';
import { PhoneSettingsPrompt } from '../../kit/phone/PhoneSettingsPrompt';
import type { AddingParams } from '../params';
import { isConfigDevice, isSupportedDevice } from './deviceNames';

export interface FoundDevice {
  id: string;
  name: string;
  /** The signal strength when the device was first seen, in dBm. */
  rssi: number;
}

/**
 * The time after which a scan for modules ends, in ms. It starts when the user has answered all permission requests.
 */
const scanDuration = 10_000;

export class BluetoothScan extends Screen<AddingParams> {
  readonly phoneSettingsPrompt = new PhoneSettingsPrompt();
  readonly state = observableState({
    /** Whether a search is running, or asking for its permissions. */
    scaning: false,
    /** The displayed devices. */
    data: [] as FoundDevice[],
    connectingDeviceId: '',
    /** Whether the module has replied to the product query, which opens the Wi-Fi form above this screen. */
    isConnected: false,
  });
  /** All found devices. While a module is connected, `data` contains only that module. */
  private deviceArray: FoundDevice[] = [];
  private bluetoothState: BleEvents['state'] | undefined;
  private stopScanTimer: (() => void) | undefined;
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    this.state.connectingDeviceId = '';
    if (error) this.handleConnectionFailure(error);
  });

  protected override onOpen(): void {
    const subscription = BleModuleYinXiang.manager.onStateChange(state => {
      // Phones also emit this event when the app only reads the state, so compare with the previous state.
      const wasOff = this.bluetoothState !== undefined && this.bluetoothState !== 'PoweredOn';
      this.bluetoothState = state;
      if (wasOff && state === 'PoweredOn' && this.navigation.isFocused()) void this.scan();
    });
    this.addCleanup(() => subscription.remove());
    void this.scan();
    // The previously added module may still be connected. `peripheralId` may be that of a speaker by now, so set it
    // again.
    BleModuleYinXiang.peripheralId = globals.LanYaPeiDuiSheBei;
    BleModuleYinXiang.disconnect().catch(() => undefined);
    this.listen('disconnectMvlBle', () => this.disconnect());
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  // Searching

  /** Runs when the user taps the search button. Disconnects the module and searches again. */
  startScan(): void {
    if (this.state.scaning) return;
    // A search doesn't find a module that is connected or connecting.
    this.disconnect();
    this.setFoundDevices([]);
    void this.scan();
  }

  private setFoundDevices(devices: FoundDevice[]): void {
    this.deviceArray = devices;
    this.state.data = devices;
  }

  /**
   * Checks Bluetooth and its permissions, then searches. `scaning` is set from the beginning, so that the screen
   * doesn't say "nothing found" before the search has started.
   */
  private async scan(): Promise<void> {
    this.stopScan();
    this.state.scaning = true;
    try {
      this.bluetoothState = await BleModuleYinXiang.manager.state();
      const isReady = this.isOpen && (await this.phoneSettingsPrompt.ensureBluetoothReady(this.bluetoothState));
      if (isReady && this.isOpen && this.navigation.isFocused()) return this.scanRun();
    } catch (error) {
      console.log('Bluetooth search', error);
    }
    this.state.scaning = false;
  }

  /** Searches for ten seconds. If the only device found is a Wi-Fi module, connects to it. */
  private scanRun(): void {
    const { state } = this;
    this.link.scan(device => this.addFoundDevice(device));
    this.stopScanTimer = this.runAfter(scanDuration, () => {
      this.stopScan();
      const onlyDevice = state.data.length === 1 ? state.data[0] : undefined;
      if (onlyDevice && isConfigDevice(onlyDevice.name) && this.navigation.isFocused()) void this.connect(onlyDevice);
    });
  }

  private addFoundDevice(device: BlePeripheral | Error): void {
    if (device instanceof Error) {
      console.log('Bluetooth search', device);
      return this.stopScan();
    }
    const name = device.name ?? '';
    const isListed = this.deviceArray.some(({ id }) => id === device.id);
    if (!isSupportedDevice(name) || isListed) return;
    this.setFoundDevices([...this.deviceArray, { id: device.id, name, rssi: device.rssi }]);
  }

  private stopScan(): void {
    this.link.stopScan();
    this.stopScanTimer?.();
    this.state.scaning = false;
  }

  // Connecting

  handleDevicePress({ id }: { id: string }): void {
    const device = this.state.data.find(listed => listed.id === id);
    if (device) void this.connect(device);
  }

  private async connect(device: FoundDevice): Promise<void> {
    const { id, name } = device;
    this.stopScan();
    const speakerRoute = findSpeakerRoute(name);
    if (speakerRoute) return this.navigation.navigate(speakerRoute, { lianJieMAC: id, deviceName: name });
    if (BleModuleYinXiang.isConnecting) return BleModuleYinXiang.alert(t('SC1000272'));
    const { link, state } = this;
    state.connectingDeviceId = id;
    const failure = await link.connect(id);
    if (failure) return this.handleConnectionFailure(failure);
    globals.LanYaPeiDuiSheBei = id;
    this.queryProductWhenReady(device);
  }

  /** Queries the product of a module that has just connected. The delays give the module time to get ready. */
  private queryProductWhenReady(device: FoundDevice): void {
    const { link, state } = this;
    let hasQueried = false;
    const queryProduct = () => {
      if (hasQueried) return;
      hasQueried = true;
      link.queryProductType();
      state.connectingDeviceId = '';
      state.data = [device];
    };
    link.runAfter(1000, () => {
      void this.monitor(device.id, queryProduct);
      link.runAfter(2500, queryProduct);
    });
  }

  /** Subscribes to the module's notifications, then queries the product. */
  private async monitor(id: string, queryProduct: () => void): Promise<void> {
    const { link } = this;
    const { manager, variant } = BleModuleYinXiang;
    const subscribeThenQuery = (queryDelay: number) => {
      link.monitorMessages(message => this.handleReport(message), 'monitor');
      link.runAfter(queryDelay, queryProduct);
    };
    try {
      const characteristics = await link.resolveIfStillConnected(manager.discoverCharacteristics(id));
      const sendsNotifications = characteristics.some(
        ({ service, uuid }) => service === variant.service && uuid === variant.notify,
      );
      if (sendsNotifications) link.runAfter(500, () => subscribeThenQuery(300));
    } catch (error) {
      console.log('Bluetooth services', error);
      subscribeThenQuery(500);
    }
  }

  private handleReport({ method, MAC, model, recv }: Report): void {
    if (method === 'wificfg') globals.LanYaPeiDui = parseNumber(recv);
    if (method !== 'prdt' || this.state.isConnected) return;
    this.state.isConnected = true;
    const { params } = this;
    const product = { macAddress: MAC, childModel: model };
    this.navigation.navigate('WifiTianXieLanYaScreen', {
      ...params,
      ...product,
      returnData: params.returnData ?? null,
    });
  }

  private handleConnectionFailure(error: Error): void {
    console.log('Bluetooth connection', error);
    // Once the module has replied, the next screens say what has failed.
    if (!this.state.isConnected) this.toast(t('LANYA连接失败'));
    this.showAllDevices();
  }

  private showAllDevices(): void {
    Object.assign(this.state, { data: this.deviceArray, connectingDeviceId: '', isConnected: false });
  }

  private disconnect(): void {
    this.link.disconnect();
    this.showAllDevices();
  }
}
