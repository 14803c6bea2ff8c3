/** A master's screen: the supplies on its bus, live over the broker, Bluetooth or the LAN, and the commands to them. */
import { Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { emit } from '../../../shell/events';
import { chinese, t } from '../../../shell/i18n';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { deviceOf } from '../../kit/binding/deviceOf';
import { sayIfLost } from '../../kit/line/sayIfLost';
import { ThreeWayLink } from '../../kit/line/ThreeWayLink';
import { hasJustTurned, turn } from '../../kit/line/turn';
import { numberOf } from '../../kit/readings/numberOf';
import { decimalsOf } from '../../kit/readings/registers';
import { aboutDevice } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { BatchControlPanel } from '../batch/BatchControlPanel';
import type { SlaveGroupParams } from '../dataGroups/SlaveGroupEditor';
import { parseDevList, threeDigits } from '../slaveRecord';
import { AddDevicePanel, type Bus, DeviceActionPanel } from './addressPanels';
import { Roster, type Slave } from './Roster';

const groupCommand = (method: string, param: number[]) => `{"method":"${method}","param":[${param.join(',')}]}`;

export type Tab = 'dataGroups' | 'batch' | 'programs';

export class SlaveList extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly roster = new Roster();

  private readonly bus: Bus = {
    has: address => this.roster.devices.some(({ id }) => id === address),
    send: (method, param) => this.sendGroupCommand(method, param),
    refuse: text => this.toastAtTop(text),
  };
  readonly batch = new BatchControlPanel(this, (method, param) => this.sendGroupCommand(method, param));
  readonly adding = new AddDevicePanel(this.bus);
  readonly actions = new DeviceActionPanel(this.bus);

  private readonly link: ThreeWayLink = new ThreeWayLink(this, 'group', {
    macAddress: this.mac,
    renewOn: ['refChuMoPingLieBiao'],
    connectQjMqtt: () => this.connectMqtt(),
    reported: (report, way) => this.reported(report, way),
    changed: (to, from) => to === 1 && this.fellBack(from),
  });
  /** The next set-up on the broker begins with a request for the list. */
  private listIsDue = true;
  /** The way in use when a slave's own screen opened, for as long as that is open. */
  private wayBelowSlave: ConnType | undefined;

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    // Before the link's own listener, which sets the broker up again.
    this.listen('refChuMoPingLieBiao', () => this.takeLinkBack());
    this.link.open();
  }

  protected override close() {
    this.link.close();
    emit('refSheBeiFenLei');
  }

  private connectMqtt(): void {
    const { mac } = this;
    const { broker, lan } = this.link;
    if (this.listIsDue && !this.getDeviceList()) alert(chinese('错误'), chinese('发送命令失败，请检查网络连接'));
    this.listIsDue = false;
    broker.subscribe(`PROWT${mac}`, 0);
    broker.subscribe(`returnport${mac}`, 1);
    broker.publish(`findport${mac}`, lan.findText());
    this.later(500, () => this.getDeviceList());
  }

  /** Over Bluetooth and the LAN the master sends it unasked. */
  private getDeviceList(): boolean {
    return this.link.broker.publish(`APPWT${this.mac}`, groupCommand('devlist', [0]));
  }

  private fellBack(from: ConnType): void {
    // A slave's screen takes the socket away, and would lose the master's attention to this request.
    if (this.wayBelowSlave === undefined && (from === 2 || !this.link.lan.udpIsConnect)) this.getDeviceList();
  }

  private takeLinkBack(): void {
    const { link } = this;
    this.listIsDue = true;
    link.scanSoon();
    // Without its socket the list may have gone over to Bluetooth meanwhile, which ends the heartbeat.
    if (this.wayBelowSlave === 3) link.lan.open();
    else void link.lan.udpOnMessage();
    this.wayBelowSlave = undefined;
  }

  private reported(report: Report, way: ConnType): void {
    const records = parseDevList(report);
    if (!records) return;
    if (way === 2) this.link.lan.udpIsConnect = false;
    this.roster.take(records, numberOf(report['home_addr']));
    this.batch.choice.offer(records);
  }

  /** Never repeated: a rack must not switch by itself when the broker is back. */
  private sendGroupCommand(method: string, param: number[]): boolean {
    let left = false;
    sayIfLost(() => (left = this.link.send(groupCommand(method, param))));
    return left;
  }

  toggleDevice({ id, state }: Slave): void {
    const { turnOn } = state;
    if (turnOn === 2) return this.toastAtTop(t('关机状态无法操作'));
    const next = turnOn === 0 || turnOn === 1 ? 1 - turnOn : turnOn;
    if (hasJustTurned(state, 'turnOn')) return;
    turn(this, state, 'turnOn', next, () => this.sendGroupCommand('listsw', [id, next]));
  }

  qingChuBaoJingMa(): void {
    const { state } = this.roster;
    const { clearing } = state;
    state.clearing = undefined;
    if (clearing) this.sendGroupCommand('listclear', [clearing.id, 1]);
  }

  setActiveTab(tab: Tab): void {
    const devices = this.roster.devices.filter(({ on }) => on !== 0);
    const first = devices.find(({ on }) => on === 1);
    if (!first) return this.toastAtTop(t('没有在线的从机'));
    if (tab === 'batch') return this.batch.openPanel();
    const way = { macAddress: this.mac, connType: this.link.connType };
    if (tab === 'dataGroups')
      return this.place.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen', {
        ...way,
        devices,
        firstOnLineDeviceId: first.id,
      } satisfies SlaveGroupParams);
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen', {
      ...way,
      fixNumber: 10 ** decimalsOf(devices[0]!.units, 'current'),
      bleName: this.link.nearby.bluetoothName,
    });
  }

  openSlave(id: number): void {
    // A screen without an address says nothing when it closes, and its commands would be the master's.
    if (!id) return this.toastAtTop(t('请输入有效的从机地址'));
    this.wayBelowSlave = this.link.connType;
    this.place.navigate('SheBeiCaoZuoIndexDianYuan02Screen', {
      shebeiValue: { ...this.device, deviceAddress: id },
      addr: id,
      title: `${t('地址')} ${threeDigits(id)}`,
      fromQunKong: true,
    });
  }

  gengDuoCaoZuo(): void {
    const { connType, realIp, remoteIP, remotePort } = this.link.handOver();
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuo02Screen', {
      ...aboutDevice(this.device),
      chanPinLeiXing: 'ChuMoPing',
      connType,
      addValue: 255,
      realIp,
      remoteIP,
      remotePort,
    });
  }

  openWeather(): void {
    this.place.navigate('SheBeiCaoZuoIndexWeather2Screen', { shebeiValue: this.device, title: this.device.nickName });
  }
}
