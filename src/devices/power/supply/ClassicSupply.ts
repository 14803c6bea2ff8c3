/** The first generation of DC power supplies: commands over the broker, a topic for each kind; reports also over the LAN. */
import { observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { commandText } from '../../kit/link/commandTexts';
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
  bare: (method: string, value: number) => `{method: "${method}", param: ${value}, "time":${getTimeStamp()}}`,
  quoted: commandText,
  refresh: (mac: string) => `{"method":"refresh", "MAC":"${mac}", "time":${getTimeStamp()}}`,
  /** Its numbers mean nothing. */
  rd: '{method: "rd", BaudRate: 9600,SlaveAdd:0}',
  wr: (rate: number, address: number) => `{method: "wr", BaudRate: ${rate}, SlaveAdd: ${address}}`,
};
const quotedMethods = new Set(['LOCK', 'clearTime', 'clearAh', 'clearWh']);

export class ClassicSupply extends SupplyScreen {
  readonly baudRates = baudRates;
  protected readonly placeholderStatus = Array<string>(31).fill('--');
  readonly presence = observableState({ zaiXian: undefined as boolean | undefined });
  private dianJiPinLv = -Infinity;

  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'classicPower',
    onLanReport: report => this.applyReport(report, 3),
    reconnectOn: ['refDianYuanParam'],
    connectQjMqtt: () => this.connectQjDyMqtt(),
    needsData: () => !this.hasReported,
    reportHandlers: {
      ...this.moduleReportHandlers,
      [`returnisonline${this.mac}`]: ({ isOnLine }) => (this.presence.zaiXian = isOnLine === true),
      [`PowerRead${this.mac}`]: report => {
        this.busy.hide();
        this.applyReport(report, 1);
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
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
    this.listen('refDianYuanParam', () => this.shuaXinShuJu());
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  /** Nobody is asked whether the supply is online: the broker has kept its word. */
  private connectQjDyMqtt(): void {
    const { link, mac } = this;
    link.subscribe(`returnisonline${mac}`, 0);
    for (const topic of ['returnversion', 'returnupdate', 'PowerRead', 'returnport']) link.subscribe(topic + mac, 1);
    link.publish(`findport${mac}`, link.lan.findText());
    link.subscribe(`wifimodulereturn${mac}`, 1);
    this.queryBusSettings();
    this.refresh();
  }

  private applyReport(report: Report, transport: 1 | 3): void {
    this.applyStatus(report, transport, this.link.lan.udpIsConnect);
    this.alertModbusError(report);
  }

  /** Toasts belong to the panel, and there is none while the supply is offline. */
  override toast(...args: Parameters<SupplyScreen['toast']>): void {
    if (this.presence.zaiXian) super.toast(...args);
  }

  private send(topicPrefix: string, getText: () => string): void {
    this.busy.command(this.link, () => this.link.publish(topicPrefix + this.mac, getText()));
  }

  commonSingleMessage(method: string, value: number): void {
    this.send('PowerWrite', () => commandTexts[quotedMethods.has(method) ? 'quoted' : 'bare'](method, value));
  }

  /** One write carries both, so while one is unknown the module is asked again instead. */
  protected saveBoTeLvDiZhi(getSettings: () => BusSettings): void {
    this.pendingBusSettings.markSent();
    this.send('wifimodulewrite', () => {
      const { boTeLv, sheBeiDiZhi } = getSettings();
      return boTeLv === undefined || sheBeiDiZhi === undefined ? commandTexts.rd : commandTexts.wr(boTeLv, sheBeiDiZhi);
    });
  }

  private readonly pendingBusSettings = new PendingConfirmation(this, () => this.queryBusSettings());

  private queryBusSettings(): void {
    this.link.publish(`wifimodulewrite${this.mac}`, commandTexts.rd);
  }

  private refresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, commandTexts.refresh(this.mac));
  }

  private shuaXinShuJu(): void {
    this.link.command(
      () => this.refresh(),
      () => this.shuaXin(),
    );
  }

  private shuaXin(): void {
    this.busy.caoZuoZhongEnable();
    const now = performance.now();
    if (now - this.dianJiPinLv <= 5000) return this.toast(t('SC1000312'));
    this.dianJiPinLv = now;
    this.refresh();
  }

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
