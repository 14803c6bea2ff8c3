/**
 * The search for speakers. Lists all Bluetooth devices nearby. When the user taps a device, the speaker's screen opens
 * and connects to it.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import type { BlePeripheral } from '../../../platform/phoneProtocol';
import { BluetoothManager } from '../../../shell/links/BleModule';
import type { ScanDevice } from '../../../widgets/bluetooth/radarLayout';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { findSpeakerRoute } from '../../kit/phone/findSpeakerRoute';
import { PhoneSettingsPrompt } from '../../kit/phone/PhoneSettingsPrompt';
import type { SpeakerParams } from '../alertUnreachable';

export class YinXiangSearch extends Screen<SpeakerParams> {
  /**
   * "MAC to connect to": the Bluetooth ID of the speaker that the user has tapped in the device list. This screen then
   * only opens the speaker's screen. Empty if the user wants to search for speakers.
   */
  readonly lianJieMAC = this.params.lianJieMAC ?? '';
  readonly settingsPrompt = new PhoneSettingsPrompt();
  readonly state = observableState({ scaning: false, data: [] as ScanDevice[], connectingId: '' });
  private readonly link = new BluetoothLink(this, BluetoothManager);
  private stopScanTimer: (() => void) | undefined;

  protected override onOpen(): void {
    const { lianJieMAC } = this;
    if (lianJieMAC)
      return this.navigation.replace('BlueYinXiangControlScreen', {
        lianJieMAC,
        deviceName: this.params.deviceName ?? '',
      });
    this.onFocusAgain(() => (this.state.connectingId = ''));
    void this.scan();
  }

  startScan(): void {
    if (this.state.scaning) return;
    Object.assign(this.state, { data: [], connectingId: '' });
    void this.scan();
  }

  /**
   * Checks that Bluetooth is on and permitted, then starts the search. Already shows the search as running during these
   * checks, because the screen would otherwise say that no device was found.
   */
  private async scan(): Promise<void> {
    this.state.scaning = true;
    let isReady = false;
    try {
      const radio = await BluetoothManager.manager.state();
      const showProblem = (text: string) => BluetoothManager.alert(text);
      if (this.isOpen)
        isReady = await this.settingsPrompt.ensureBluetoothReady(radio, ['bluetooth', 'nearbyWifi'], showProblem);
    } catch (error) {
      console.log('蓝牙权限请求失败:', error);
    }
    if (isReady) this.runAfter(500, () => this.scanRun());
    else this.state.scaning = false;
  }

  /** Searches for ten seconds. */
  private scanRun(): void {
    if (this.state.connectingId) return this.endScan();
    this.state.data = [];
    this.link.scan(result => this.onScanResult(result));
    this.stopScanTimer = this.runAfter(10_000, () => this.endScan());
  }

  private onScanResult(result: BlePeripheral | Error): void {
    if (result instanceof Error) {
      console.log('startDeviceScan error:', result);
      return this.endScan();
    }
    const { id, name, rssi } = result;
    const { data } = this.state;
    const isListed = data.some(device => device.id === id);
    if (id && !isListed) this.state.data = [...data, { id, name: name || id, rssi }];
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
    // A device with an unknown name may be a speaker that uses binary frames. That screen checks this.
    const route = findSpeakerRoute(name ?? '') ?? 'BlueYinXiangControlScreen';
    this.navigation.navigate(route, { lianJieMAC: id, deviceName: name });
  }
}
