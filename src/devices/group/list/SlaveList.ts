/** The screen of a master. It lists the power supplies on the master's bus, and sends commands to them. */
import { observableState, Screen } from '../../../navigation/Screen';
import { alert } from '../../../shell/alerts';
import { reloadDeviceList } from '../../../shell/events';
import { keepChinese, t } from '../../../shell/i18n';
import { type ConnType, transports } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { alertIfLost } from '../../kit/link/alertIfLost';
import { MultiTransportLink } from '../../kit/link/MultiTransportLink';
import { isTapForOldValue, setOptimistically } from '../../kit/link/setOptimistically';
import { parseNumber } from '../../kit/readings/parseNumber';
import { getRegisterDecimals } from '../../kit/readings/registers';
import { createDeviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import { BatchControlPanel } from '../batch/BatchControlPanel';
import { broadcastAddress } from '../choice/SlaveChoice';
import type { SlaveGroupParams } from '../dataGroups/SlaveGroupEditor';
import {
  clearCodes,
  isSlaveOnline,
  isSlaveSelectable,
  outputStates,
  parseDevList,
  padAddress,
  type SlaveRecord,
} from '../slaveRecord';
import type { Units } from '../units';
import { AddDevicePanel, type SlaveBus, DeviceActionPanel } from './addressPanels';
import { SlaveCollection, type Slave } from './SlaveCollection';

const formatGroupCommand = (method: string, param: number[]) => `{"method":"${method}","param":[${param.join(',')}]}`;

/** How long the master usually needs to connect over Bluetooth or the LAN again, in ms. */
const resumeTimeout = 5000;

export type Tab = 'dataGroups' | 'batch' | 'programs';

export class SlaveList extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly slaves = new SlaveCollection();
  private readonly state = observableState({
    /** Whether the user has just returned from a slave's screen. The list stays visible while it connects again. */
    isResuming: false,
  });

  private readonly bus: SlaveBus = {
    hasAddress: address => this.slaves.records.some(({ id }) => id === address),
    send: (method, param) => this.sendGroupCommand(method, param),
    showError: text => this.toastAtTop(text),
  };
  readonly batch = new BatchControlPanel(this, (method, param) => this.sendGroupCommand(method, param));
  readonly addPanel = new AddDevicePanel(this.bus);
  readonly actionPanel = new DeviceActionPanel(this.bus);

  private readonly link: MultiTransportLink = new MultiTransportLink(this, 'group', {
    macAddress: this.mac,
    refreshOn: ['refChuMoPingLieBiao'],
    connectQjMqtt: () => this.connectMqtt(),
    onReport: (report, transport) => this.applyReport(report, transport),
    onTransportChange: (to, from) => {
      if (to === transports.broker) this.queryListAfterFallback(from);
    },
  });
  /** Whether the next `connectMqtt` begins with a query for the list of slaves. */
  private mustQueryList = true;
  /** The transport that was in use when the user opened a slave's screen. `undefined` while no such screen is open. */
  private transportBeforeSlave: ConnType | undefined;

  /**
   * Whether a slave's screen is open. Don't query the list then, because the master would stop reporting that slave.
   * The list is queried as soon as the slave's screen closes.
   */
  private get isSlaveOpen(): boolean {
    return this.transportBeforeSlave !== undefined;
  }

  /** Whether the master can be reached. `undefined` while it may still connect over Bluetooth or the LAN. */
  get isOnline(): boolean | undefined {
    const { isOnline } = this.link;
    if (isOnline === undefined && this.state.isResuming) return true;
    return isOnline;
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    // Must be added before `link.open()` adds its listener for this event: that one runs `connectMqtt`, which reads
    // `mustQueryList`.
    this.listen('refChuMoPingLieBiao', () => this.resumeLink());
    this.link.open();
  }

  protected override onClose() {
    this.link.close();
    reloadDeviceList();
  }

  /** Subscribes to the master's topics, and queries its slaves and its LAN address. */
  private connectMqtt(): void {
    const { mac } = this;
    const { broker, lan } = this.link;
    if (this.mustQueryList && !this.isSlaveOpen) {
      const wasSent = this.getDeviceList();
      if (!wasSent) alert(keepChinese('错误'), keepChinese('发送命令失败，请检查网络连接'));
    }
    this.mustQueryList = false;
    broker.subscribe(`PROWT${mac}`, 0);
    broker.subscribe(`returnport${mac}`, 1);
    broker.subscribe(`returnisonline${mac}`, 0);
    broker.publish(`findport${mac}`, lan.formatFindPortQuery());
    // The reply to the first query may have arrived before the subscription.
    this.runAfter(500, () => {
      if (!this.isSlaveOpen) this.getDeviceList();
    });
  }

  /**
   * Queries the list of slaves over the broker, and returns whether the query was sent. Over Bluetooth and the LAN, the
   * master sends the list regularly.
   */
  private getDeviceList(): boolean {
    return this.link.broker.publish(`APPWT${this.mac}`, formatGroupCommand('devlist', [0]));
  }

  /** Runs when commands go over the broker again, after Bluetooth or the LAN was in use. */
  private queryListAfterFallback(from: ConnType): void {
    // The slave's screen has taken over the LAN socket, so this screen uses the broker only until that one closes.
    if (this.isSlaveOpen) return;
    // After an unreadable datagram, commands go over the broker, but the master still sends its list over the LAN.
    const isListSentOverLan = from !== transports.bluetooth && this.link.lan.udpIsConnect;
    if (!isListSentOverLan) this.getDeviceList();
  }

  /** Takes the connections back after a slave's screen or the data group editor has closed. */
  private resumeLink(): void {
    const { link } = this;
    this.mustQueryList = true;
    link.scanBluetoothSoon();
    // This screen may have switched to Bluetooth while it had no socket, which stops the keep-alives. `open` starts
    // them again.
    if (this.transportBeforeSlave === transports.lan) link.lan.open();
    else void link.lan.udpOnMessage();
    this.transportBeforeSlave = undefined;
    this.state.isResuming = true;
    this.runAfter(resumeTimeout, () => (this.state.isResuming = false));
  }

  private applyReport(report: Report, transport: ConnType): void {
    const records = parseDevList(report);
    if (!records) return;
    // As long as this flag is set, reports from the broker are ignored.
    if (transport === transports.bluetooth) this.link.lan.udpIsConnect = false;
    this.slaves.applyList(records, parseNumber(report['home_addr']));
    this.batch.updateSlaves(records);
  }

  /**
   * Returns whether the command was sent. A lost command isn't sent again after a reconnect, because supplies must not
   * switch unexpectedly.
   */
  private sendGroupCommand(method: string, param: number[]): boolean {
    let wasSent = false;
    alertIfLost(() => (wasSent = this.link.send(formatGroupCommand(method, param))));
    return wasSent;
  }

  toggleDevice({ id, state }: Slave): void {
    const { turnOn } = state;
    if (turnOn === outputStates.standby) return this.toastAtTop(t('关机状态无法操作'));
    if (isTapForOldValue(state, 'turnOn')) return;
    const isKnownState = turnOn === outputStates.off || turnOn === outputStates.on;
    // An unknown state is sent back unchanged.
    const newValue = isKnownState ? 1 - turnOn : turnOn;
    setOptimistically(this, state, 'turnOn', newValue, () => this.sendGroupCommand('listsw', [id, newValue]));
  }

  /** Clears a slave's alarm after the user has confirmed the dialog. */
  qingChuBaoJingMa(): void {
    const { state } = this.slaves;
    const { slaveToClear } = state;
    state.slaveToClear = undefined;
    if (slaveToClear) this.sendGroupCommand('listclear', [slaveToClear.id, clearCodes.alarm]);
  }

  /** Opens the panel or the screen that belongs to a tab. Shows a toast instead if all slaves are offline. */
  setActiveTab(tab: Tab): void {
    const devices = this.slaves.records.filter(isSlaveOnline);
    const firstSelectable = devices.find(isSlaveSelectable);
    if (!firstSelectable) return this.toastAtTop(t('没有在线的从机'));
    if (tab === 'batch') this.batch.openPanel();
    if (tab === 'dataGroups') this.openDataGroups(devices, firstSelectable.id);
    if (tab === 'programs') this.openPrograms(devices[0]!.units);
  }

  /** The route parameters with which a subpage shares the connections of this screen. */
  private get linkParams() {
    const { connType, isOnlineAtBroker } = this.link;
    return { macAddress: this.mac, connType, isOnlineAtBroker };
  }

  private openDataGroups(devices: readonly SlaveRecord[], firstOnLineDeviceId: number): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuChuMoPingScreen', {
      ...this.linkParams,
      devices,
      firstOnLineDeviceId,
    } satisfies SlaveGroupParams);
  }

  private openPrograms(units: Units): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen', {
      ...this.linkParams,
      fixNumber: 10 ** getRegisterDecimals(units, 'current'),
      bleName: this.link.bluetooth.bluetoothName,
    });
  }

  openSlave(id: number): void {
    // The slave's screen sends its commands to this address. Without one, the commands would go to the master.
    if (!id) return this.toastAtTop(t('请输入有效的从机地址'));
    this.transportBeforeSlave = this.link.connType;
    const { remoteIP, remotePort, realIp } = this.link.toRouteParams();
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuan02Screen', {
      shebeiValue: { ...this.device, deviceAddress: id },
      addr: id,
      title: `${t('地址')} ${padAddress(id)}`,
      fromQunKong: true,
      lanEndpoint: { remoteIP, remotePort, realIp },
    });
  }

  /** Opens the settings of the master. */
  gengDuoCaoZuo(): void {
    const { connType, realIp, remoteIP, remotePort, socket } = this.link.toRouteParams();
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuo02Screen', {
      ...createDeviceSettingsParams(this.device),
      chanPinLeiXing: 'ChuMoPing',
      connType,
      // The operation log lists only the entries with this address.
      addValue: broadcastAddress,
      realIp,
      remoteIP,
      remotePort,
      socket,
    });
  }

  openWeather(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexWeather2Screen', {
      shebeiValue: this.device,
      title: this.device.nickName,
    });
  }
}
