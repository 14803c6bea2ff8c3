/** The first generation of DC power supplies: commands over the broker, a topic for each kind; reports also over the LAN. */
import { watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import type { Report } from '../../../shell/links/report';
import { commandText } from '../../kit/line/texts';
import { TwoWayLink } from '../../kit/line/TwoWayLink';
import { Unconfirmed } from '../../kit/line/Unconfirmed';
import { shownOf } from '../../kit/readings/registers';
import { baudRates } from '../../kit/settings/modbus';
import type { Cell } from '../CellBar';
import type { SupplySettingsParams } from '../params';
import { cells } from './cells';
import { type Bus, SupplyScreen } from './SupplyScreen';

const time = DateUtils.getTimeStamp;
const texts = {
  bare: (method: string, value: number) => `{method: "${method}", param: ${value}, "time":${time()}}`,
  quoted: commandText,
  refresh: (mac: string) => `{"method":"refresh", "MAC":"${mac}", "time":${time()}}`,
  /** Its numbers mean nothing. */
  rd: '{method: "rd", BaudRate: 9600,SlaveAdd:0}',
  wr: (rate: number, address: number) => `{method: "wr", BaudRate: ${rate}, SlaveAdd: ${address}}`,
};
const quotedMethods = new Set(['LOCK', 'clearTime', 'clearAh', 'clearWh']);

export class IndexDianYuan extends SupplyScreen {
  readonly baudRates = baudRates;
  protected readonly placeholder = Array<string>(31).fill('--');
  readonly presence = watched({ zaiXian: undefined as boolean | undefined });
  private dianJiPinLv = -Infinity;

  private readonly link: TwoWayLink = new TwoWayLink(this, {
    macAddress: this.mac,
    lan: 'classicPower',
    overLan: report => this.reported(report, 3),
    renewOn: ['refDianYuanParam'],
    connectQjMqtt: () => this.connectQjDyMqtt(),
    lacks: () => !this.hasReported,
    reports: {
      ...this.moduleReports,
      [`returnisonline${this.mac}`]: ({ isOnLine }) => (this.presence.zaiXian = isOnLine === true),
      [`PowerRead${this.mac}`]: report => {
        this.busy.answered();
        this.reported(report, 1);
      },
      [`wifimodulereturn${this.mac}`]: ({ BaudRate, SlaveAdd }) => {
        this.busy.answered();
        this.newBus.told();
        this.takeBus(BaudRate, SlaveAdd);
      },
    },
  });

  get statusCells(): Cell[] {
    return [cells.alarm(this), cells.mode(this), cells.buzzer(this), cells.lock(this)];
  }
  get tiles(): Cell[] {
    return [cells.input(this), cells.sleep(this), cells.backlight(this), cells.group(this)];
  }
  get setCurrentText() {
    return shownOf(this.state.supply, 'I-SET');
  }
  get hasProbeLimit() {
    return false;
  }

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
    this.listen('refDianYuanParam', () => this.shuaXinShuJu());
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  /** Nobody is asked whether the supply is online: the broker has kept its word. */
  private connectQjDyMqtt(): void {
    const { link, mac } = this;
    link.subscribe(`returnisonline${mac}`, 0);
    for (const topic of ['returnversion', 'returnupdate', 'PowerRead', 'returnport']) link.subscribe(topic + mac, 1);
    link.publish(`findport${mac}`, link.lan.findText());
    link.subscribe(`wifimodulereturn${mac}`, 1);
    this.askBus();
    this.refresh();
  }

  private reported(report: Report, way: 1 | 3): void {
    this.takeStatus(report, way, this.link.lan.udpIsConnect);
    this.checkModbus(report);
  }

  /** Toasts belong to the panel, and there is none while the supply is offline. */
  override toast(...said: Parameters<SupplyScreen['toast']>): void {
    if (this.presence.zaiXian) super.toast(...said);
  }

  private send(topic: string, text: () => string): void {
    this.busy.command(this.link, () => this.link.publish(topic + this.mac, text()));
  }

  commonSingleMessage(method: string, value: number): void {
    this.send('PowerWrite', () => texts[quotedMethods.has(method) ? 'quoted' : 'bare'](method, value));
  }

  /** One write carries both, so while one is unknown the module is asked again instead. */
  protected saveBoTeLvDiZhi(bus: () => Bus): void {
    this.newBus.changed();
    this.send('wifimodulewrite', () => {
      const { boTeLv, sheBeiDiZhi } = bus();
      return boTeLv === undefined || sheBeiDiZhi === undefined ? texts.rd : texts.wr(boTeLv, sheBeiDiZhi);
    });
  }

  private readonly newBus = new Unconfirmed(this, () => this.askBus());

  private askBus(): void {
    this.link.publish(`wifimodulewrite${this.mac}`, texts.rd);
  }

  private refresh(): void {
    this.link.publish(`PowerRefresh${this.mac}`, texts.refresh(this.mac));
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
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoScreen', {
      ...this.settingsParams,
      ...this.link.lanAddress,
    } satisfies SupplySettingsParams);
  }

  openDataGroups(): void {
    this.place.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZuScreen', { macAddress: this.mac, ...this.statusParams });
  }
}
