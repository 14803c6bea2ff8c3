/**
 * The screen of a first-generation power supply. Commands go over the broker, with one topic for each kind. Reports
 * arrive over the broker and the LAN.
 */
import { observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { reloadDeviceList } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { type ConnType, transports } from '../../../shell/links/LanLink';
import type { Report } from '../../../shell/links/report';
import { formatCommand } from '../../kit/link/commandTexts';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { PendingConfirmation } from '../../kit/link/PendingConfirmation';
import { formatRegister } from '../../kit/readings/registers';
import { baudRates } from '../../kit/settings/modbus';
import type { Cell } from '../CellBar';
import type { SupplySettingsParams } from '../params';
import { cells } from './cells';
import { type BusSettings, SupplyScreen } from './SupplyScreen';

const getTimeStamp = DateUtils.getTimeStamp;
const commandTexts = {
  unquotedKeys: (method: string, value: number) => `{method: "${method}", param: ${value}, "time":${getTimeStamp()}}`,
  quotedKeys: formatCommand,
  refresh: (mac: string) => `{"method":"refresh", "MAC":"${mac}", "time":${getTimeStamp()}}`,
  /** Queries the baud rate and the device address. The Wi-Fi module ignores the numbers. */
  readBusSettings: '{method: "rd", BaudRate: 9600,SlaveAdd:0}',
  writeBusSettings: (rate: number, address: number) => `{method: "wr", BaudRate: ${rate}, SlaveAdd: ${address}}`,
};
const methodsWithQuotedKeys = new Set(['LOCK', 'clearTime', 'clearAh', 'clearWh']);
/** The shortest time between two refreshes by `shuaXin`, in ms. */
const minRefreshInterval = 5000;

export class ClassicSupply extends SupplyScreen {
  readonly baudRates = baudRates;
  protected readonly placeholderStatus = Array<string>(31).fill('--');
  /** Whether the supply is online. `undefined` until the broker delivers its online status. */
  readonly onlineState = observableState({ zaiXian: undefined as boolean | undefined });
  /** The time of the last refresh by `shuaXin`, in ms. */
  private dianJiPinLv = -Infinity;

  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'classicPower',
    onLanReport: report => this.applyReport(report, transports.lan),
    refreshOn: ['refDianYuanParam'],
    connectQjMqtt: () => this.connectQjDyMqtt(),
    needsData: () => !this.hasReported,
    reportHandlers: {
      ...this.moduleReportHandlers,
      [`returnisonline${this.mac}`]: ({ isOnLine }) => (this.onlineState.zaiXian = isOnLine === true),
      [`PowerRead${this.mac}`]: report => {
        this.busy.hide();
        this.applyReport(report, transports.broker);
      },
      [`wifimodulereturn${this.mac}`]: ({ BaudRate, SlaveAdd }) => {
        this.busy.hide();
        this.pendingBusSettings.markConfirmed();
        this.applyBusSettings(BaudRate, SlaveAdd);
      },
    },
  });

  get statusCells(): Cell[] {
    return [cells.alarm(this), cells.mode(this), cells.buzzer(this), cells.lock(this)];
  }
  get tiles(): Cell[] {
    return [cells.input(this), cells.sleep(this), cells.backlight(this), cells.group(this)];
  }
  get currentSetpointText() {
    return formatRegister(this.state.supply, 'I-SET');
  }
  get hasProbeLimit() {
    return false;
  }

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.link.open();
    this.listen('refDianYuanParam', () => this.shuaXinShuJu());
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /**
   * Subscribes to the supply's topics and sends the first queries. The online status needs no query, because the broker
   * stores the last one and delivers it after the subscription.
   */
  private connectQjDyMqtt(): void {
    const { link, mac } = this;
    link.subscribe(`returnisonline${mac}`, 0);
    for (const topic of ['returnversion', 'returnupdate', 'PowerRead', 'returnport']) link.subscribe(topic + mac, 1);
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
    link.subscribe(`wifimodulereturn${mac}`, 1);
    this.queryBusSettings();
    this.requestRefresh();
  }

  private applyReport(report: Report, transport: ConnType): void {
    this.applyStatus(report, transport, this.link.lan.udpIsConnect);
    this.alertFirstModbusError(report);
  }

  /** Shows no toasts while the supply is offline, because its panel is hidden then. */
  override toast(...args: Parameters<SupplyScreen['toast']>): void {
    if (this.onlineState.zaiXian) super.toast(...args);
  }

  private sendCommand(topicPrefix: string, getText: () => string): void {
    this.busy.showThenSend(this.link, () => this.link.publish(topicPrefix + this.mac, getText()));
  }

  commonSingleMessage(method: string, value: number): void {
    const formatText = methodsWithQuotedKeys.has(method) ? commandTexts.quotedKeys : commandTexts.unquotedKeys;
    this.sendCommand('PowerWrite', () => formatText(method, value));
  }

  /**
   * Saves the baud rate and the device address. The command always contains both, so if one of them is unknown, queries
   * them instead.
   */
  protected saveBoTeLvDiZhi(getSettings: () => BusSettings): void {
    this.pendingBusSettings.expectConfirmation();
    this.sendCommand('wifimodulewrite', () => {
      const { boTeLv: baudRate, sheBeiDiZhi: address } = getSettings();
      if (baudRate === undefined || address === undefined) return commandTexts.readBusSettings;
      return commandTexts.writeBusSettings(baudRate, address);
    });
  }

  private readonly pendingBusSettings = new PendingConfirmation(this, () => this.queryBusSettings());

  private queryBusSettings(): void {
    this.link.publish(`wifimodulewrite${this.mac}`, commandTexts.readBusSettings);
  }

  private requestRefresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, commandTexts.refresh(this.mac));
  }

  /** Queries the status. */
  private shuaXinShuJu(): void {
    this.link.sendWhenConnected(() => this.requestRefresh(), { afterWaiting: () => this.shuaXin() });
  }

  /**
   * Queries the status with an overlay, at most once in five seconds. `shuaXinShuJu` uses this if the broker had to be
   * reconnected first.
   */
  private shuaXin(): void {
    this.busy.caoZuoZhongEnable();
    const now = performance.now();
    const isTooSoon = now - this.dianJiPinLv <= minRefreshInterval;
    if (isTooSoon) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    this.requestRefresh();
  }

  /** Opens the settings page. */
  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoScreen', {
      ...this.settingsParams,
      ...this.link.lanAddress,
    } satisfies SupplySettingsParams);
  }

  openDataGroups(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen', {
      macAddress: this.mac,
      ...this.statusParams,
    });
  }
}
