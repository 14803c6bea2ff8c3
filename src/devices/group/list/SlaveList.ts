/** A master's screen: the supplies on its bus, live over the broker, Bluetooth or the LAN, and the commands to them. */
import { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { deviceOf } from '../../kit/binding/deviceOf';
import { alertIfLost } from '../../kit/link/alertIfLost';
import { MultiTransportLink } from '../../kit/link/MultiTransportLink';
import { hasJustChanged, setOptimistically } from '../../kit/link/setOptimistically';
import { numberOf } from '../../kit/readings/numberOf';
import { registerDecimals } from '../../kit/readings/registers';
import { deviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { BatchControlPanel } from '../batch/BatchControlPanel';
import type { SlaveGroupParams } from '../dataGroups/SlaveGroupEditor';
import { parseDevList, padAddress } from '../slaveRecord';
import { AddDevicePanel, type SlaveBus, DeviceActionPanel } from './addressPanels';
import { Roster, type Slave } from './Roster';

const formatGroupCommand = (method: string, param: number[]) => `{"method":"${method}","param":[${param.join(',')}]}`;

export type Tab = 'dataGroups' | 'batch' | 'programs';

export class SlaveList extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly roster = new Roster();

  private readonly bus: SlaveBus = {
    hasAddress: address => this.roster.devices.some(({ id }) => id === address),
    send: (method, param) => this.sendGroupCommand(method, param),
    showError: text => this.toastAtTop(text),
  };
  readonly batch = new BatchControlPanel(this, (method, param) => this.sendGroupCommand(method, param));
  readonly addPanel = new AddDevicePanel(this.bus);
  readonly actionPanel = new DeviceActionPanel(this.bus);

  private readonly link: MultiTransportLink = new MultiTransportLink(this, 'group', {
    macAddress: this.mac,
    reconnectOn: ['refChuMoPingLieBiao'],
    connectQjMqtt: () => this.connectMqtt(),
    onReport: (report, transport) => this.applyReport(report, transport),
    onTransportChange: (to, from) => to === 1 && this.onBrokerFallback(from),
  });
  /** The next set-up on the broker begins with a request for the list. */
  private mustRequestList = true;
  /** The way in use when a slave's own screen opened, for as long as that is open. */
  private transportBeforeSlave: ConnType | undefined;

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    // Before the link's own listener, which sets the broker up again.
    this.listen('refChuMoPingLieBiao', () => this.resumeLink());
    this.link.open();
  }

  protected override onClose() {
    this.link.close();
    emit('refSheBeiFenLei');
  }

  private connectMqtt(): void {
    const { mac } = this;
    const { broker, lan } = this.link;
    if (this.mustRequestList && !this.getDeviceList())
      alert(keepChinese('错误'), keepChinese('发送命令失败，请检查网络连接'));
    this.mustRequestList = false;
    broker.subscribe(`PROWT${mac}`, 0);
    broker.subscribe(`returnport${mac}`, 1);
    broker.publish(`findport${mac}`, lan.findText());
    this.runAfter(500, () => this.getDeviceList());
  }

  /** Over Bluetooth and the LAN the master sends it unasked. */
  private getDeviceList(): boolean {
    return this.link.broker.publish(`APPWT${this.mac}`, formatGroupCommand('devlist', [0]));
  }

  private onBrokerFallback(from: ConnType): void {
    // A slave's screen takes the socket away, and would lose the master's attention to this request.
    if (this.transportBeforeSlave === undefined && (from === 2 || !this.link.lan.udpIsConnect)) this.getDeviceList();
  }

  private resumeLink(): void {
    const { link } = this;
    this.mustRequestList = true;
    link.scanBluetoothSoon();
    // Without its socket the list may have gone over to Bluetooth meanwhile, which ends the heartbeat.
    if (this.transportBeforeSlave === 3) link.lan.open();
    else void link.lan.udpOnMessage();
    this.transportBeforeSlave = undefined;
  }

  private applyReport(report: Report, transport: ConnType): void {
    const records = parseDevList(report);
    if (!records) return;
    if (transport === 2) this.link.lan.udpIsConnect = false;
    this.roster.applyList(records, numberOf(report['home_addr']));
    this.batch.choice.updateSlaves(records);
  }

  /** Never repeated: a rack must not switch by itself when the broker is back. */
  private sendGroupCommand(method: string, param: number[]): boolean {
    let wasSent = false;
    alertIfLost(() => (wasSent = this.link.send(formatGroupCommand(method, param))));
    return wasSent;
  }

  toggleDevice({ id, state }: Slave): void {
    const { turnOn } = state;
    if (turnOn === 2) return this.toastAtTop(t('关机状态无法操作'));
    const newValue = turnOn === 0 || turnOn === 1 ? 1 - turnOn : turnOn;
    if (hasJustChanged(state, 'turnOn')) return;
    setOptimistically(this, state, 'turnOn', newValue, () => this.sendGroupCommand('listsw', [id, newValue]));
  }

  qingChuBaoJingMa(): void {
    const { state } = this.roster;
    const { slaveToClear } = state;
    state.slaveToClear = undefined;
    if (slaveToClear) this.sendGroupCommand('listclear', [slaveToClear.id, 1]);
  }

  setActiveTab(tab: Tab): void {
    const devices = this.roster.devices.filter(({ on }) => on !== 0);
    const firstOnline = devices.find(({ on }) => on === 1);
    if (!firstOnline) return this.toastAtTop(t('没有在线的从机'));
    if (tab === 'batch') return this.batch.openPanel();
    const linkParams = { macAddress: this.mac, connType: this.link.connType };
    if (tab === 'dataGroups')
      return this.navigation.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen', {
        ...linkParams,
        devices,
        firstOnLineDeviceId: firstOnline.id,
      } satisfies SlaveGroupParams);
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen', {
      ...linkParams,
      fixNumber: 10 ** registerDecimals(devices[0]!.units, 'current'),
      bleName: this.link.bluetooth.bluetoothName,
    });
  }

  openSlave(id: number): void {
    // A screen without an address says nothing when it closes, and its commands would be the master's.
    if (!id) return this.toastAtTop(t('请输入有效的从机地址'));
    this.transportBeforeSlave = this.link.connType;
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuan02Screen', {
      shebeiValue: { ...this.device, deviceAddress: id },
      addr: id,
      title: `${t('地址')} ${padAddress(id)}`,
      fromQunKong: true,
    });
  }

  gengDuoCaoZuo(): void {
    const { connType, realIp, remoteIP, remotePort } = this.link.toRouteParams();
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuo02Screen', {
      ...deviceSettingsParams(this.device),
      chanPinLeiXing: 'ChuMoPing',
      connType,
      addValue: 255,
      realIp,
      remoteIP,
      remotePort,
    });
  }

  openWeather(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexWeather2Screen', {
      shebeiValue: this.device,
      title: this.device.nickName,
    });
  }
}
