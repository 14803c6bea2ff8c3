/** A workbench for modules on the provisioning service: it puts one on Wi-Fi, and drives it with a speaker's frames. */
import { Screen, watched } from '../../../navigation/Screen';
import { fromBase64 } from '../../../platform/base64';
import { openNetworkSettings } from '../../../platform/network/networkSettings';
import type { BlePeripheral } from '../../../platform/phoneWire';
import { alert } from '../../../shell/alerts';
import { BleModuleYinXiang } from '../../../shell/links/ble';
import { emit } from '../../../shell/events';
import { chinese, t } from '../../../shell/i18n';
import { readReport } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { BluetoothLink } from '../../kit/line/BluetoothLink';
import { isGranted } from '../../kit/phone/permissions';
import { is } from '../../kit/readings/readings';
import { nearestTimezone } from '../../kit/settings/timezones';
import { FramePanel } from '../frames/FramePanel';

/** Modules under test answer here, and not where those in the field do. */
const answersAt = '0000a7f2-0000-1000-8000-00805f9b34fb';

const openSettings = () => openNetworkSettings('bluetooth');

const explainLocation = (): Promise<boolean> =>
  new Promise(resolve =>
    alert(t('SC1000270'), t('SC1000271'), [{ text: t('SC1000269'), onPress: () => resolve(true) }]),
  );

export class TestConsole extends Screen {
  readonly state = watched({
    scaning: false,
    /** Every named device since the console was opened. */
    data: [] as { id: string; name: string }[],
    connectingId: '',
    isConnected: false,
    isWIFIVisable: true,
    wifiName: '',
    wifiPassword: '',
  });
  private readonly link = new BluetoothLink(this, BleModuleYinXiang, error => {
    if (error) this.state.isConnected = false;
  });
  readonly panel = new FramePanel(this, this.link, { atOnce: true, readFailed: () => this.disconnect() });
  private readonly utcIndex = nearestTimezone(-new Date().getTimezoneOffset() / 60);
  /** The hint after an empty scan has not been answered yet. */
  private quanXianTiShi = true;
  private stopScanTimer: (() => void) | undefined;

  protected override open(): void {
    // Nobody asks a module under test for its settings, and these switches can only be turned round.
    Object.assign(this.panel.state, { tishiyin: false, lanyamima: false });
    // A phone also tells its state at the start of a scan: that must not stop it.
    const watch = BleModuleYinXiang.manager.onState(radio => radio === 'PoweredOn' && this.scan());
    this.own(() => watch.remove());
    void this.checkBlueLocation();
  }

  protected override close(): void {
    emit('refSheBeiFenLei');
  }

  private async checkBlueLocation(): Promise<void> {
    try {
      if ((await isGranted(['location'], explainLocation)) || !this.isOpen) return;
      alert(t('YINXIANGINDEX提醒'), t('YINXIANGINDEX您未授权位置权限'), [
        { text: t('YINXIANGINDEX取消') },
        { text: t('YINXIANGINDEX立即设置'), onPress: openSettings },
      ]);
    } catch (error) {
      if (this.isOpen) alert('', JSON.stringify(error, ['message']));
    }
  }

  saveWIFI(): void {
    if (this.state.wifiName && this.state.wifiPassword) this.state.isWIFIVisable = false;
    else alert('', t('LANYA不能为空'));
  }

  // Looking

  scan(): void {
    if (this.state.scaning) return;
    this.state.scaning = true;
    this.link.scan(seen => this.take(seen));
    this.stopScanTimer = this.later(10_000, () => {
      this.endScan();
      if (!this.state.data.length && this.quanXianTiShi) this.hint(() => (this.quanXianTiShi = false));
    });
  }

  private take(seen: BlePeripheral | Error): void {
    if (seen instanceof Error) {
      this.hint();
      return this.endScan();
    }
    const { id, name } = seen;
    if (name && !this.state.data.some(known => known.id === id)) this.state.data = [...this.state.data, { id, name }];
  }

  private endScan(): void {
    this.stopScanTimer?.();
    this.link.stopScan();
    this.state.scaning = false;
  }

  private hint(answered?: () => void): void {
    const toSettings = () => {
      openSettings();
      answered?.();
    };
    alert(t('WODESHEBEI提醒'), t('WIFIPEIZHI蓝牙权限提醒'), [
      { text: t('WODESHEBEI取消'), onPress: answered },
      { text: t('WODESHEBEI立即设置'), onPress: toSettings },
    ]);
  }

  // The module

  async connect(id: string): Promise<void> {
    const { link, state } = this;
    this.endScan();
    if (BleModuleYinXiang.isConnecting) return console.log('当前蓝牙正在连接时不能打开另一个连接进程');
    state.connectingId = id;
    const failure = await link.connect(id);
    Object.assign(state, { connectingId: '', isConnected: !failure });
    if (failure) return;
    this.monitor();
    // On this transport every plain write is the product query.
    link.later(300, () => void link.write());
  }

  private monitor(): void {
    let configured = false;
    const hear = (value: string | Error) => {
      const { method, isOnLine } = (value instanceof Error ? {} : readReport(fromBase64(value), 'the module')) ?? {};
      if (method === 'prdt' && !configured) {
        configured = true;
        this.writeNetworking();
      }
      // Here 0 is success.
      if (method === 'wificfg' && is(isOnLine, 0)) alert('', chinese('配网成功'));
      if (method === 'wificfg' && is(isOnLine, 1)) alert('', chinese('配网失败'));
    };
    this.link.monitor(hear, 'console', answersAt);
  }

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
