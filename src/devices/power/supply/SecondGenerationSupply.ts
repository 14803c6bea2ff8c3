/** The screen of a second-generation power supply. The same messages go over the broker, Bluetooth or the LAN. */
import { observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { type ConnType, transports } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { formatFindQuery } from '../../kit/link/commandTexts';
import { incrementMacAddressLastByte } from '../../kit/link/BluetoothConnector';
import { MultiTransportLink } from '../../kit/link/MultiTransportLink';
import { parseNumber } from '../../kit/readings/parseNumber';
import { equalsCode, itemAt } from '../../kit/readings/readings';
import { getRegisterDecimals, getScaledValue, registers } from '../../kit/readings/registers';
import { baudRates } from '../../kit/settings/modbus';
import type { Cell } from '../CellBar';
import type { SecondGenerationSettingsParams, SupplySubpageParams } from '../params';
import { cells } from './cells';
import { OwnReportFilter } from './OwnReportFilter';
import { type BusSettings, SupplyScreen } from './SupplyScreen';

type Address = number | null;

const getTimeStamp = DateUtils.getTimeStamp;
const commandTexts = {
  command: (method: string, value: number, add: Address) =>
    `{"method":"${method}","param":${value},"add":${add},"time":${getTimeStamp()}}`,
  /** Queries which program the supply is running. */
  AiStatus: (mac: string, add: Address) => `{"method":"AiStatus","MAC":"${mac}","add":${add},"time":${getTimeStamp()}}`,
};

/**
 * How long a slave must be offline in its master's list before its screen says so, in ms. Over Bluetooth and the LAN, a
 * master sends its list every second.
 */
const maxSlaveGap = 1500;
/** Positions in a row of a master's list of slaves. */
const slaveRowPositions = { address: 0, isOnline: 2 };

export class SecondGenerationSupply extends SupplyScreen {
  readonly baudRates = [...baudRates, 2400, 4800];
  protected readonly placeholderStatus = [...Array<string>(36).fill('--'), 0, 0];
  /** The status of the program that the supply runs by itself, for example a sequence. 0 if none is running. */
  readonly program = observableState({ status: 0 });
  private readonly slaveState = observableState({
    /** Whether the master has listed this slave as offline, or has removed it from its list. */
    isOffline: false,
  });
  /** Set from the moment when the master first lists this slave as offline, until it is online again. */
  private cancelSlaveTimeout?: () => void;
  /** Whether the user has changed the baud rate or the device address. */
  private hasChangedBusSettings = false;
  /** The supply's address on the bus of a master, or `null` without a master. */
  private get addr(): Address {
    return parseNumber(this.params.addr) || parseNumber(this.device.deviceAddress) || null;
  }
  private readonly reportFilter = new OwnReportFilter({
    addr: this.addr,
    isAddressCertain: Boolean(this.params.addr),
    query: () => this.link.send(formatFindQuery(this.addr)),
  });
  readonly hasWeatherDisplay =
    this.device.productBusinessId === settings.products.displayPowerSupplyProductId && !this.params.fromQunKong;

  private readonly link: MultiTransportLink = new MultiTransportLink(this, 'power', {
    macAddress: this.mac,
    addr: () => this.addr,
    connectQjMqtt: () => this.connectQjDyMqtt(),
    needsData: () => !this.hasReported,
    reportHandlers: this.moduleReportHandlers,
    onReport: (report, transport) => this.applyReport(report, transport),
    onBluetoothSubscribed: () => {
      const { link } = this.link.bluetooth;
      link.runAfter(1000, () => {
        void link.write(formatFindQuery(this.addr));
        // Makes the supply report its status regularly.
        void link.write(commandTexts.command('AutoRsp', 1, this.addr));
        void link.write(commandTexts.AiStatus(this.mac, this.addr));
      });
    },
  });

  /** Whether the supply can be reached. `undefined` while it may still connect over Bluetooth or the LAN. */
  get isOnline(): boolean | undefined {
    return this.slaveState.isOffline ? false : this.link.isOnline;
  }
  get statusCells(): Cell[] {
    return [
      cells.battery(this, () => this.openBatteryCharging()),
      cells.alarm(this),
      cells.buzzer(this),
      cells.lock(this),
    ];
  }
  get tiles(): Cell[] {
    return [
      cells.input(this),
      cells.mppt(this, () => this.openMpptSettings()),
      cells.ai(this.program.status !== 0, () => this.openPrograms()),
      cells.group(this),
    ];
  }
  get currentSetpointText() {
    return getScaledValue(this.state.supply, 'I-SET') ?? '--';
  }
  /** Older firmware sends a status array that is too short for this register. */
  get hasProbeLimit() {
    return this.powerReadParam.length > registers['S-ETP'].position;
  }

  protected override onOpen() {
    this.busy.caoZuoZhongEnable();
    this.listen('refDianYuanParam', () => this.queryStatus());
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    // Over the LAN, `onReport` of the link only gets the status.
    this.link.lan.addReportListener(report => this.applyOtherReport(report));
    if (this.params.lanEndpoint) this.link.lan.takeOverAddresses(this.params.lanEndpoint);
    this.link.open();
  }

  protected override onClose() {
    this.link.close();
    // The device list reloads, or the master's list of slaves subscribes again.
    emit(this.addr === null ? 'refSheBeiFenLei' : 'refChuMoPingLieBiao');
  }

  /** Shows no toasts while the supply is offline, because its panel is hidden then. */
  override toast(...args: Parameters<SupplyScreen['toast']>): void {
    if (this.isOnline) super.toast(...args);
  }

  /** Subscribes to the supply's topics and sends the first queries. */
  private connectQjDyMqtt(): void {
    const { mac, addr } = this;
    const { broker, lan } = this.link;
    broker.subscribe(`PROWT${mac}`, 0);
    broker.publish(`APPWT${mac}`, formatFindQuery(addr), 0);
    broker.subscribe(`returnisonline${mac}`, 0);
    for (const topic of ['returnversion', 'returnupdate', 'PowerRead', 'returnport']) broker.subscribe(topic + mac, 1);
    broker.publish(`findport${mac}`, lan.formatFindPortQuery());
    broker.subscribe(`wifimodulereturn${mac}`, 1);
    broker.publish(`APPWT${mac}`, commandTexts.AiStatus(mac, addr), 0);
  }

  private applyReport(report: Report, transport: ConnType): void {
    // For reports over the LAN, the listener that `onOpen` adds has done this.
    if (transport !== transports.lan) this.applyOtherReport(report);
    if (!this.reportFilter.acceptReport(report)) return;
    this.showOnline();
    const supply = this.applyStatus(report, transport, this.link.lan.udpIsConnect);
    if (!this.reportFilter.isChangingAddress) this.busy.hide();
    this.updateRouteAddress(supply?.SlaveAdd);
    // Over the LAN, the reported bus settings are used only after a change, to show whether the supply has accepted it.
    if (transport !== transports.lan || this.hasChangedBusSettings)
      this.applyBusSettings(supply?.BaudRate, supply?.SlaveAdd);
    const isFirstError = this.alertFirstModbusError(report);
    if (isFirstError && transport === transports.lan) this.link.changeConnType(transports.broker);
  }

  /** Handles reports that don't contain the status. */
  private applyOtherReport(report: Report): void {
    if (report.method === 'AiStatus') this.applyProgramStatus(report);
    if (report.method === 'devlist') this.applySlaveList(report);
  }

  /** Handles a master's list of slaves: finds out whether this supply is online. */
  private applySlaveList({ param }: Report): void {
    if (!Array.isArray(param)) return;
    const ownRow = param.find(row => equalsCode(itemAt(row, slaveRowPositions.address), this.addr ?? NaN));
    if (ownRow) {
      const isOffline = equalsCode(itemAt(ownRow, slaveRowPositions.isOnline), 0);
      if (isOffline) this.showOfflineSoon();
      else this.showOnline();
      return;
    }
    // An address from a device record may be outdated. After an address change, the list has the new one first.
    const isAddressCertain = Boolean(this.params.addr) && !this.reportFilter.isChangingAddress;
    if (isAddressCertain) this.showOfflineSoon();
  }

  private showOnline(): void {
    this.cancelSlaveTimeout?.();
    this.cancelSlaveTimeout = undefined;
    this.slaveState.isOffline = false;
  }

  /** Waits before it hides the controls: a master also lists a slave as offline if a single query had no reply. */
  private showOfflineSoon(): void {
    const isWaiting = this.cancelSlaveTimeout !== undefined;
    if (this.slaveState.isOffline || isWaiting) return;
    this.cancelSlaveTimeout = this.runAfter(maxSlaveGap, () => (this.slaveState.isOffline = true));
  }

  private applyProgramStatus({ param }: Report): void {
    const status = parseNumber(itemAt(param, 0));
    if (!Number.isNaN(status)) this.program.status = status;
  }

  /** If the user has changed the address of this slave, the next commands must contain the new address. */
  private updateRouteAddress(reportedAddress: number | undefined): void {
    const { addr, title } = this.params;
    if (!addr || !reportedAddress || reportedAddress === addr) return;
    // The title contains the address, always with three digits.
    const newTitle = title?.replace(/\d+/, String(reportedAddress).padStart(3, '0'));
    this.navigation.setParams({ addr: reportedAddress, title: newTitle });
  }

  private sendCommand(getText: () => string): void {
    this.busy.showThenSend(this.link, () => this.link.send(getText()));
  }

  commonSingleMessage(method: string, value: number): void {
    this.sendCommand(() => commandTexts.command(method, value, this.addr));
  }

  private queryStatus(): void {
    this.sendCommand(() => formatFindQuery(this.addr));
  }

  /**
   * Saves the baud rate and the device address, each with a command of its own. Waits for the broker, even if the
   * commands then go over Bluetooth or the LAN.
   */
  protected saveBoTeLvDiZhi(getSettings: () => BusSettings): void {
    this.hasChangedBusSettings = true;
    this.busy.caoZuoZhongEnable();
    this.link.broker.sendWhenConnected(() => {
      const { boTeLv: baudRate, sheBeiDiZhi: address } = getSettings();
      if (baudRate !== undefined) this.commonSingleMessage('BaudRate', baudRate);
      if (address === undefined) return;
      this.reportFilter.expectNewAddress(address);
      this.commonSingleMessage('SlaveAdd', address);
    });
  }

  /** Opens the settings page. */
  gengDuoCaoZuo(): void {
    const { link, addr } = this;
    const route =
      addr === null ? 'SheBeiCaoZuoIndexDianYuanCaoZuo02Screen' : 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing';
    this.navigation.navigate(route, {
      ...this.settingsParams,
      ...link.toRouteParams(),
      changeConnType: link.changeConnType,
      monitor: id => void link.bluetooth.monitor(id),
      powerReadParam: this.powerReadParam,
      targetAddress: incrementMacAddressLastByte(this.mac),
      addr,
      addValue: this.params.addr ?? null,
    } satisfies SecondGenerationSettingsParams);
  }

  private get subpageParams(): SupplySubpageParams {
    const { mac, addr, statusParams, link } = this;
    const { connType, isOnlineAtBroker, bluetooth } = link;
    return { macAddress: mac, addr, ...statusParams, connType, isOnlineAtBroker, bleName: bluetooth.bluetoothName };
  }

  openBatteryCharging(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen', this.subpageParams);
  }

  openMpptSettings(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen', this.subpageParams);
  }

  openPrograms(): void {
    const fixNumber = 10 ** getRegisterDecimals(this.state.supply, 'current');
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen', { ...this.subpageParams, fixNumber });
  }

  openDataGroups(): void {
    const { bleName: _, ...params } = this.subpageParams;
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen', params);
  }

  openWeather(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexWeather2Screen', {
      shebeiValue: this.device,
      title: this.device.nickName,
    });
  }
}
