/**
 * A screen for testing Bluetooth modules during development. It gives a module a Wi-Fi network, and sends it the
 * commands of a speaker that uses binary frames. No other screen opens it.
 */
import { Screen, observableState } from '../../../navigation/Screen';
import { openNetworkSettings } from '../../../platform/network/openNetworkSettings';
import type { BlePeripheral } from '../../../platform/phoneProtocol';
import { alert } from '../../../shell/alerts';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { reloadDeviceList } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { createNotificationReader } from '../../../shell/links/createNotificationReader';
import { parseReportOrList, type Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { BluetoothLink } from '../../kit/link/BluetoothLink';
import { requestPermissions } from '../../kit/phone/permissions';
import { equalsCode } from '../../kit/readings/readings';
import { findNearestTimezone } from '../../kit/settings/timezones';
import { FramePanel } from '../frames/FramePanel';

/** Modules under test send their notifications on this characteristic instead of the usual one. */
const testNotifyUuid = '0000a7f2-0000-1000-8000-00805f9b34fb';

const openBluetoothSettings = () => openNetworkSettings('bluetooth');

const explainLocationPermission = (): Promise<boolean> =>
  new Promise(resolve =>
    alert(t('SC1000270'), t('SC1000271'), [{ text: t('SC1000269'), onPress: () => resolve(true) }]),
  );

export class TestConsole extends Screen {
  readonly state = observableState({
    scaning: false,
    /** All devices with a name that were found since the screen was opened. */
    data: [] as { id: string; name: string }[],
    connectingId: '',
    isConnected: false,
    /** Whether the dialog for the Wi-Fi network is open. */
    isWIFIVisable: true,
    wifiName: '',
    wifiPassword: '',
  });
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    if (error) this.state.isConnected = false;
  });
  readonly panel = new FramePanel(this, this.link, { sendImmediately: true, onReadFailed: () => this.disconnect() });
  /** The phone's time zone, as a position in the table of time zones. */
  private readonly utcIndex = findNearestTimezone(-new Date().getTimezoneOffset() / 60);
  /**
   * "Permission hint": whether to show the hint about permissions after a search without results. `false` once the user
   * has answered it.
   */
  private quanXianTiShi = true;
  private stopScanTimer: (() => void) | undefined;

  protected override onOpen(): void {
    // The screen doesn't query these settings, and unknown ones have no switch. So start with "off".
    Object.assign(this.panel.state, { tishiyin: false, lanyamima: false });
    // Phones also report their Bluetooth state when a search starts. `scan` does nothing then.
    const subscription = BleModuleYinXiang.manager.onStateChange(radioState => {
      if (radioState === 'PoweredOn') this.scan();
    });
    this.addCleanup(() => subscription.remove());
    void this.checkBlueLocation();
  }

  protected override onClose(): void {
    reloadDeviceList();
  }

  private async checkBlueLocation(): Promise<void> {
    try {
      const isAllowed = await requestPermissions(['location'], explainLocationPermission);
      if (isAllowed || !this.isOpen) return;
      alert(t('YINXIANGINDEX提醒'), t('YINXIANGINDEX您未授权位置权限'), [
        { text: t('YINXIANGINDEX取消') },
        { text: t('YINXIANGINDEX立即设置'), onPress: openBluetoothSettings },
      ]);
    } catch (error) {
      if (this.isOpen) alert('', JSON.stringify(error, ['message']));
    }
  }

  /** Closes the dialog for the Wi-Fi network if both fields have a text. */
  saveWIFI(): void {
    if (this.state.wifiName && this.state.wifiPassword) this.state.isWIFIVisable = false;
    else alert('', t('LANYA不能为空'));
  }

  // Search

  scan(): void {
    if (this.state.scaning) return;
    this.state.scaning = true;
    this.link.scan(device => this.onScanResult(device));
    this.stopScanTimer = this.runAfter(10_000, () => {
      this.endScan();
      const hasFoundNothing = !this.state.data.length;
      if (hasFoundNothing && this.quanXianTiShi) this.showPermissionHint(() => (this.quanXianTiShi = false));
    });
  }

  private onScanResult(result: BlePeripheral | Error): void {
    if (result instanceof Error) {
      this.showPermissionHint();
      return this.endScan();
    }
    const { id, name } = result;
    const isListed = this.state.data.some(device => device.id === id);
    if (name && !isListed) this.state.data = [...this.state.data, { id, name }];
  }

  private endScan(): void {
    this.stopScanTimer?.();
    this.link.stopScan();
    this.state.scaning = false;
  }

  private showPermissionHint(onAnswered?: () => void): void {
    const onOpenSettings = () => {
      openBluetoothSettings();
      onAnswered?.();
    };
    alert(t('WODESHEBEI提醒'), t('WIFIPEIZHI蓝牙权限提醒'), [
      { text: t('WODESHEBEI取消'), onPress: onAnswered },
      { text: t('WODESHEBEI立即设置'), onPress: onOpenSettings },
    ]);
  }

  // Connection and Wi-Fi test

  async connect(id: string): Promise<void> {
    const { link, state } = this;
    this.endScan();
    if (BleModuleYinXiang.isConnecting) return console.log('当前蓝牙正在连接时不能打开另一个连接进程');
    state.connectingId = id;
    const failure = await link.connect(id);
    Object.assign(state, { connectingId: '', isConnected: !failure });
    if (failure) return;
    this.monitor();
    link.runAfter(300, () => link.queryProductType());
  }

  private monitor(): void {
    let hasSentNetwork = false;
    const readNotification = createNotificationReader(parseReportOrList);
    const onNotification = (value: string | Error) => {
      if (value instanceof Error) return;
      const { method, isOnLine } = Object(readNotification(value)) as Report;
      // The reply to `queryProductType`.
      if (method === 'prdt' && !hasSentNetwork) {
        hasSentNetwork = true;
        this.writeNetworking();
      }
      if (method !== 'wificfg') return;
      // In this message, 0 means that the module has joined the network, and 1 that this has failed.
      if (equalsCode(isOnLine, 0)) alert('', keepChinese('配网成功'));
      if (equalsCode(isOnLine, 1)) alert('', keepChinese('配网失败'));
    };
    this.link.monitor(onNotification, 'console', testNotifyUuid);
  }

  /** Sends the Wi-Fi network to the module. */
  private writeNetworking(): void {
    const { wifiName: name, wifiPassword: pwd } = this.state;
    const { zh, short } = settings.defaultCity;
    BleModuleYinXiang.writeNT({ name, pwd, utc: this.utcIndex, city: `${zh},${short}` }).catch(() => undefined);
  }

  disconnect(): void {
    this.link.disconnect();
    this.state.isConnected = false;
    this.panel.state.dangQianBanBen = '';
  }
}
