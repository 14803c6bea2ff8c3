/**
 * Looks for the maker's devices over Bluetooth. A speaker goes to its own screen. A module is connected and asked what it
 * is; this screen then holds the link below the Wi-Fi form and the run, and hears the module's answers for them.
 */
import { Screen, watched } from '../../../navigation/Screen';
import type { BleEvents } from '../../../platform/network/ble';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { BleModuleYinXiang } from '../../../shell/links/ble';
import { emit } from '../../../shell/events';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { BluetoothLink } from '../../kit/line/BluetoothLink';
import { numberOf } from '../../kit/readings/numberOf';
import { SettingsQuestion } from '../../kit/phone/SettingsQuestion';
import type { AddingParams } from '../params';
import { isAudioDevice, isConfigDevice, isJsonDevice, isListed } from './names';

export interface Entry {
  id: string;
  name: string;
  /** Of the first sighting. */
  rssi: number;
}

const windowTime = 10_000;

export class Scan extends Screen<AddingParams> {
  readonly question = new SettingsQuestion();
  readonly state = watched({
    scaning: false,
    data: [] as Entry[],
    connectingDeviceId: '',
    /** The module has said what it is, and the Wi-Fi form lies on top. */
    isConnected: false,
  });
  /** All that was found; while one module is connected, `data` holds only that. */
  private deviceArray: Entry[] = [];
  private radio: BleEvents['state'] | undefined;
  private stopWindowTimer: (() => void) | undefined;
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    this.state.connectingDeviceId = '';
    if (error) this.showAll();
  });

  protected override open(): void {
    const watch = BleModuleYinXiang.manager.onState(now => {
      // A phone also tells its state when it is only asked for it.
      const wasOff = this.radio !== undefined && this.radio !== 'PoweredOn';
      this.radio = now;
      if (wasOff && now === 'PoweredOn' && this.place.isInFront()) void this.scan();
    });
    this.own(() => watch.remove());
    void this.scan();
    this.later(windowTime, () => this.link.stopScan());
    // The module that was connected last may still be linked. A speaker may have used the transport since.
    BleModuleYinXiang.peripheralId = globals.LanYaPeiDuiSheBei;
    BleModuleYinXiang.disconnect().catch(() => undefined);
    this.listen('disconnectMvlBle', () => this.disconnect());
  }

  protected override close(): void {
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
    this.endWindow();
    this.state.scaning = true;
    try {
      this.radio = await BleModuleYinXiang.manager.state();
      if (this.isOpen && (await this.question.allowsSearch(this.radio)) && this.isOpen && this.place.isInFront())
        return this.scanRun();
    } catch (error) {
      console.log('Bluetooth search', error);
    }
    this.state.scaning = false;
  }

  private scanRun(): void {
    const { state } = this;
    this.link.scan(seen => this.take(seen));
    this.stopWindowTimer = this.later(windowTime, () => {
      this.endWindow();
      const only = state.data.length === 1 ? state.data[0] : undefined;
      if (only && isConfigDevice(only.name) && this.place.isInFront()) void this.connect(only);
    });
  }

  private take(seen: BlePeripheral | Error): void {
    if (seen instanceof Error) {
      console.log('Bluetooth search', seen);
      return this.endWindow();
    }
    const name = seen.localName || seen.name || '';
    if (!isListed(name) || this.deviceArray.some(({ id }) => id === seen.id)) return;
    this.state.data = this.deviceArray = [...this.deviceArray, { id: seen.id, name, rssi: seen.rssi }];
  }

  private endWindow(): void {
    this.link.stopScan();
    this.stopWindowTimer?.();
    this.state.scaning = false;
  }

  // Connecting

  handleDevicePress({ id }: { id: string }): void {
    const entry = this.state.data.find(shown => shown.id === id);
    if (entry) void this.connect(entry);
  }

  private async connect(entry: Entry): Promise<void> {
    const { id, name } = entry;
    this.endWindow();
    const speaker = { lianJieMAC: id, deviceName: name };
    if (isJsonDevice(name)) return this.place.navigate('BlueYinXiangJsonControlScreen', speaker);
    if (isAudioDevice(name)) return this.place.navigate('BlueYinXiangControlScreen', speaker);
    if (BleModuleYinXiang.isConnecting) return BleModuleYinXiang.alert(t('SC1000272'));
    const { link, state } = this;
    state.connectingDeviceId = id;
    const failure = await link.connect(id);
    if (failure) {
      console.log('Bluetooth connection', failure);
      return this.showAll();
    }
    globals.LanYaPeiDuiSheBei = id;
    let isReady = false;
    const ready = () => {
      if (isReady) return;
      isReady = true;
      // On this transport every write is the product query.
      void link.write();
      state.connectingDeviceId = '';
      state.data = [entry];
    };
    // The link is up before its services are known: these waits are what the modules are used to.
    link.later(1000, () => {
      void this.monitor(id, ready);
      link.later(2500, ready);
    });
  }

  private async monitor(id: string, ready: () => void): Promise<void> {
    const { link } = this;
    const { manager, variant } = BleModuleYinXiang;
    const monitorAfter = (pause: number) => {
      link.monitorMessages(message => this.hear(message), 'monitor');
      link.later(pause, ready);
    };
    try {
      const offered = await link.whileLinked(manager.discover(id));
      if (offered.some(({ service, uuid }) => service === variant.service && uuid === variant.notify))
        link.later(500, () => monitorAfter(300));
    } catch (error) {
      console.log('Bluetooth services', error);
      monitorAfter(500);
    }
  }

  private hear({ method, MAC, model, recv }: Report): void {
    if (method === 'wificfg') globals.LanYaPeiDui = numberOf(recv);
    if (method !== 'prdt' || this.state.isConnected) return;
    this.state.isConnected = true;
    const { params } = this;
    const product = { macAddress: MAC, childModel: model };
    this.place.navigate('WifiTianXieLanYaScreen', { ...params, ...product, returnData: params.returnData ?? null });
  }

  private showAll(): void {
    Object.assign(this.state, { data: this.deviceArray, connectingDeviceId: '', isConnected: false });
  }

  private disconnect(): void {
    this.link.disconnect();
    this.showAll();
  }
}
