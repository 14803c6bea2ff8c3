/** Lists every Bluetooth device nearby, and hands the one that is tapped to the screen of the binary-frame speakers. */
import { Screen, watched } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { BluetoothManager } from '../../../shell/links/ble';
import type { ScanDevice } from '../../../widgets/bluetooth/radarLayout';
import { BluetoothLink } from '../../kit/line/BluetoothLink';
import { SettingsQuestion } from '../../kit/phone/SettingsQuestion';
import type { SpeakerParams } from '../opening';

export class YinXiangSearch extends Screen<SpeakerParams> {
  /** Opened from a known speaker's tile, the screen only hands over. */
  readonly lianJieMAC = this.params.lianJieMAC ?? '';
  readonly question = new SettingsQuestion();
  readonly state = watched({ scaning: false, data: [] as ScanDevice[], connectingId: '' });
  private readonly link = new BluetoothLink(this, BluetoothManager);
  private stopScanTimer: (() => void) | undefined;

  protected override open(): void {
    const { lianJieMAC } = this;
    if (lianJieMAC)
      return this.place.replace('BlueYinXiangControlScreen', { lianJieMAC, deviceName: this.params.deviceName ?? '' });
    this.whenInFrontAgain(() => (this.state.connectingId = ''));
    void this.scan();
  }

  startScan(): void {
    if (this.state.scaning) return;
    Object.assign(this.state, { data: [], connectingId: '' });
    void this.scan();
  }

  /** It counts as a search from the first question to the phone on: nothing is missing before. */
  private async scan(): Promise<void> {
    this.state.scaning = true;
    try {
      const radio = await BluetoothManager.manager.state();
      const complain = (text: string) => BluetoothManager.alert(text);
      if (this.isOpen && (await this.question.allowsSearch(radio, ['bluetooth', 'nearbyWifi'], complain)))
        return void this.later(500, () => this.scanRun());
    } catch (error) {
      console.log('蓝牙权限请求失败:', error);
    }
    this.state.scaning = false;
  }

  private scanRun(): void {
    if (this.state.connectingId) return this.endScan();
    this.state.data = [];
    this.link.scan(seen => this.take(seen));
    this.stopScanTimer = this.later(10_000, () => this.endScan());
  }

  private take(seen: BlePeripheral | Error): void {
    if (seen instanceof Error) {
      console.log('startDeviceScan error:', seen);
      return this.endScan();
    }
    const { id, localName, name, rssi } = seen;
    const { data } = this.state;
    if (id && !data.some(known => known.id === id))
      this.state.data = [...data, { id, name: localName || name || id, rssi }];
  }

  private endScan(): void {
    this.stopScanTimer?.();
    this.link.stopScan();
    this.state.scaning = false;
  }

  handleDevicePress({ id, name }: ScanDevice): void {
    if (this.state.connectingId) return;
    this.endScan();
    this.state.connectingId = id;
    this.place.navigate('BlueYinXiangControlScreen', { lianJieMAC: id, deviceName: name });
  }
}
