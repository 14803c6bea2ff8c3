/**
 * Looks for the maker's devices over Bluetooth. A speaker goes to its own screen. A module is connected and asked what it
 * is; this screen then holds the link below the Wi-Fi form and the run, and hears the module's answers for them.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { numberOf } from '../../kit/readings/numberOf';
import { PhoneSettingsPrompt } from '../../kit/phone/PhoneSettingsPrompt';
import type { AddingParams } from '../params';
import { isAudioDevice, isConfigDevice, isJsonDevice, isListed } from './deviceNames';

export interface FoundDevice {
  id: string;
  name: string;
  /** Of the first sighting. */
  rssi: number;
}

const scanDuration = 10_000;

export class Scan extends Screen<AddingParams> {
  readonly question = new PhoneSettingsPrompt();
  readonly state = observableState({
    scaning: false,
    data: [] as FoundDevice[],
    connectingDeviceId: '',
    /** The module has said what it is, and the Wi-Fi form lies on top. */
    isConnected: false,
  });
  /** All that was found; while one module is connected, `data` holds only that. */
  private deviceArray: FoundDevice[] = [];
  private bluetoothState: BleEvents['state'] | undefined;
  private stopScanTimer: (() => void) | undefined;
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    this.state.connectingDeviceId = '';
    if (error) this.showAllDevices();
  });

  protected override onOpen(): void {
    const subscription = BleModuleYinXiang.manager.onState(state => {
      // A phone also tells its state when it is only asked for it.
      const wasOff = this.bluetoothState !== undefined && this.bluetoothState !== 'PoweredOn';
      this.bluetoothState = state;
      if (wasOff && state === 'PoweredOn' && this.navigation.isFocused()) void this.scan();
    });
    this.addCleanup(() => subscription.remove());
    void this.scan();
    this.runAfter(scanDuration, () => this.link.stopScan());
    // The module that was connected last may still be linked. A speaker may have used the transport since.
    BleModuleYinXiang.peripheralId = globals.LanYaPeiDuiSheBei;
    BleModuleYinXiang.disconnect().catch(() => undefined);
    this.listen('disconnectMvlBle', () => this.disconnect());
  }

  protected override onClose(): void {
    emit('refSheBeiFenLei');
  }

  // Looking

  startScan(): void {
    if (this.state.scaning) return;
    // A module that is linked, or on its way there, is never found again.
    this.disconnect();
    this.state.data = this.deviceArray = [];
    void this.scan();
  }

  /** It counts as a search from the first question to the phone on: nothing is missing before. */
  private async scan(): Promise<void> {
    this.stopScan();
    this.state.scaning = true;
    try {
      this.bluetoothState = await BleModuleYinXiang.manager.state();
      if (
        this.isOpen &&
        (await this.question.ensureBluetoothReady(this.bluetoothState)) &&
        this.isOpen &&
        this.navigation.isFocused()
      )
        return this.scanRun();
    } catch (error) {
      console.log('Bluetooth search', error);
    }
    this.state.scaning = false;
  }

  private scanRun(): void {
    const { state } = this;
    this.link.scan(device => this.addDevice(device));
    this.stopScanTimer = this.runAfter(scanDuration, () => {
      this.stopScan();
      const onlyDevice = state.data.length === 1 ? state.data[0] : undefined;
      if (onlyDevice && isConfigDevice(onlyDevice.name) && this.navigation.isFocused()) void this.connect(onlyDevice);
    });
  }

  private addDevice(device: BlePeripheral | Error): void {
    if (device instanceof Error) {
      console.log('Bluetooth search', device);
      return this.stopScan();
    }
    const name = device.localName || device.name || '';
    if (!isListed(name) || this.deviceArray.some(({ id }) => id === device.id)) return;
    this.state.data = this.deviceArray = [...this.deviceArray, { id: device.id, name, rssi: device.rssi }];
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
    const speaker = { lianJieMAC: id, deviceName: name };
    if (isJsonDevice(name)) return this.navigation.navigate('BlueYinXiangJsonControlScreen', speaker);
    if (isAudioDevice(name)) return this.navigation.navigate('BlueYinXiangControlScreen', speaker);
    if (BleModuleYinXiang.isConnecting) return BleModuleYinXiang.alert(t('SC1000272'));
    const { link, state } = this;
    state.connectingDeviceId = id;
    const failure = await link.connect(id);
    if (failure) {
      console.log('Bluetooth connection', failure);
      return this.showAllDevices();
    }
    globals.LanYaPeiDuiSheBei = id;
    let hasQueried = false;
    const queryProduct = () => {
      if (hasQueried) return;
      hasQueried = true;
      // On this transport every write is the product query.
      void link.write();
      state.connectingDeviceId = '';
      state.data = [device];
    };
    // The link is up before its services are known: these waits are what the modules are used to.
    link.runAfter(1000, () => {
      void this.monitor(id, queryProduct);
      link.runAfter(2500, queryProduct);
    });
  }

  private async monitor(id: string, queryProduct: () => void): Promise<void> {
    const { link } = this;
    const { manager, variant } = BleModuleYinXiang;
    const monitorAfter = (delay: number) => {
      link.monitorMessages(message => this.handleReport(message), 'monitor');
      link.runAfter(delay, queryProduct);
    };
    try {
      const characteristics = await link.whileLinked(manager.discover(id));
      if (characteristics.some(({ service, uuid }) => service === variant.service && uuid === variant.notify))
        link.runAfter(500, () => monitorAfter(300));
    } catch (error) {
      console.log('Bluetooth services', error);
      monitorAfter(500);
    }
  }

  private handleReport({ method, MAC, model, recv }: Report): void {
    if (method === 'wificfg') globals.LanYaPeiDui = numberOf(recv);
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

  private showAllDevices(): void {
    Object.assign(this.state, { data: this.deviceArray, connectingDeviceId: '', isConnected: false });
  }

  private disconnect(): void {
    this.link.disconnect();
    this.showAllDevices();
  }
}
