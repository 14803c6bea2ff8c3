/** The second generation of DC power supplies: one form of text, over the broker, Bluetooth or the LAN. */
import { watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import type { ConnType } from '../../../shell/links/lanLink';
import type { Report } from '../../../shell/links/report';
import { settings } from '../../../shell/settings';
import { findText } from '../../kit/line/texts';
import { incrementMacAddressLastByte } from '../../kit/line/NearbyModule';
import { ThreeWayLink } from '../../kit/line/ThreeWayLink';
import { numberOf } from '../../kit/readings/numberOf';
import { at } from '../../kit/readings/readings';
import { decimalsOf, plainOf, registers } from '../../kit/readings/registers';
import { baudRates } from '../../kit/settings/modbus';
import type { Cell } from '../CellBar';
import type { SecondSettingsParams, SidePageParams } from '../params';
import { cells } from './cells';
import { OwnReports } from './OwnReports';
import { type Bus, SupplyScreen } from './SupplyScreen';

type Address = number | null;

const time = DateUtils.getTimeStamp;
const texts = {
  command: (method: string, value: number, add: Address) =>
    `{"method":"${method}","param":${value},"add":${add},"time":${time()}}`,
  AiStatus: (mac: string, add: Address) => `{"method":"AiStatus","MAC":"${mac}","add":${add},"time":${time()}}`,
};

export class IndexDianYuan02 extends SupplyScreen {
  readonly baudRates = [...baudRates, 2400, 4800];
  protected readonly placeholder = [...Array<string>(36).fill('--'), 0, 0];
  /** Of the supply's own program: 0 while none runs. */
  readonly program = watched({ status: 0 });
  private hasSetBus = false;
  /** The supply's place on a master's bus. */
  private get addr(): Address {
    return numberOf(this.params.addr) || numberOf(this.device.deviceAddress) || null;
  }
  private readonly ownReports = new OwnReports(this.addr, Boolean(this.params.addr), () => {
    this.link.send(findText(this.addr));
  });
  readonly hasWeather =
    this.device.productBusinessId === settings.products.displayPowerSupplyProductId && !this.params.fromQunKong;

  private readonly link: ThreeWayLink = new ThreeWayLink(this, 'power', {
    macAddress: this.mac,
    addr: () => this.addr,
    connectQjMqtt: () => this.connectQjDyMqtt(),
    lacks: () => !this.hasReported,
    reports: this.moduleReports,
    reported: (report, way) => this.reported(report, way),
    subscribed: () => {
      const { link } = this.link.nearby;
      link.later(1000, () => {
        void link.write(findText(this.addr));
        void link.write(texts.command('AutoRsp', 1, this.addr));
      });
    },
  });

  get statusCells(): Cell[] {
    return [cells.battery(this, () => this.openBattery()), cells.alarm(this), cells.buzzer(this), cells.lock(this)];
  }
  get tiles(): Cell[] {
    return [
      cells.input(this),
      cells.mppt(this, () => this.openMppt()),
      cells.ai(this.program.status !== 0, () => this.openPrograms()),
      cells.group(this),
    ];
  }
  get setCurrentText() {
    return plainOf(this.state.supply, 'I-SET') ?? '--';
  }
  /** An older firmware's array ends before it. */
  get hasProbeLimit() {
    return this.powerReadParam.length > registers['S-ETP'].at;
  }

  protected override open() {
    this.busy.caoZuoZhongEnable();
    this.listen('refDianYuanParam', () => this.find());
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override close() {
    this.link.close();
    emit(this.addr === null ? 'refSheBeiFenLei' : 'refChuMoPingLieBiao');
  }

  private connectQjDyMqtt(): void {
    const { mac, addr } = this;
    const { broker, lan } = this.link;
    broker.subscribe(`PROWT${mac}`, 0);
    broker.publish(`APPWT${mac}`, findText(addr), 0);
    broker.subscribe(`returnisonline${mac}`, 0);
    for (const topic of ['returnversion', 'returnupdate', 'PowerRead', 'returnport']) broker.subscribe(topic + mac, 1);
    broker.publish(`findport${mac}`, lan.findText());
    broker.subscribe(`wifimodulereturn${mac}`, 1);
    broker.publish(`APPWT${mac}`, texts.AiStatus(mac, addr), 0);
  }

  private reported(report: Report, way: ConnType): void {
    const { method, param } = report;
    const status = numberOf(at(param, 0));
    if (method === 'AiStatus' && way === 1 && !Number.isNaN(status)) this.program.status = status;
    if (!this.ownReports.has(report)) return;
    const supply = this.takeStatus(report, way, this.link.lan.udpIsConnect);
    if (!this.ownReports.isMoving) this.busy.answered();
    const { SlaveAdd } = supply ?? {};
    const { addr, title } = this.params;
    // This page has given the slave another address, and from now on its master reaches it there.
    if (addr && SlaveAdd && SlaveAdd !== addr)
      this.place.setParams({ addr: SlaveAdd, title: title?.replace(/\d+/, String(SlaveAdd).padStart(3, '0')) });
    // Over the LAN only the supply's word on a change is wanted: it may have missed it.
    if (way !== 3 || this.hasSetBus) this.takeBus(supply?.BaudRate, supply?.SlaveAdd);
    if (this.checkModbus(report) && way === 3) this.link.changeConnType(1);
  }

  private send(text: () => string): void {
    this.busy.command(this.link, () => this.link.send(text()));
  }

  commonSingleMessage(method: string, value: number): void {
    this.send(() => texts.command(method, value, this.addr));
  }

  private find(): void {
    this.send(() => findText(this.addr));
  }

  /** They wait for the broker, whichever way they then take. */
  protected saveBoTeLvDiZhi(bus: () => Bus): void {
    this.hasSetBus = true;
    this.busy.caoZuoZhongEnable();
    this.link.broker.command(() => {
      const { boTeLv, sheBeiDiZhi } = bus();
      if (boTeLv !== undefined) this.commonSingleMessage('BaudRate', boTeLv);
      if (sheBeiDiZhi === undefined) return;
      this.ownReports.moves(sheBeiDiZhi);
      this.commonSingleMessage('SlaveAdd', sheBeiDiZhi);
    });
  }

  gengDuoCaoZuo(): void {
    const { link, addr } = this;
    const route =
      addr === null ? 'SheBeiCaoZuoIndexDianYuanCaoZuo02Screen' : 'SheBeiCaoZuoIndexDianYuanCaoZuoChuMoPing';
    this.place.navigate(route, {
      ...this.settingsParams,
      ...link.handOver(),
      changeConnType: link.changeConnType,
      monitor: id => void link.nearby.monitor(id),
      powerReadParam: this.powerReadParam,
      targetAddress: incrementMacAddressLastByte(this.mac),
      addr,
      addValue: this.params.addr ?? null,
    } satisfies SecondSettingsParams);
  }

  private get sidePageParams(): SidePageParams {
    const { mac, addr, statusParams, link } = this;
    return { macAddress: mac, addr, ...statusParams, connType: link.connType, bleName: link.nearby.bluetoothName };
  }

  openBattery(): void {
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoDianChiScreen', this.sidePageParams);
  }

  openMppt(): void {
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoMPPTScreen', this.sidePageParams);
  }

  openPrograms(): void {
    const fixNumber = 10 ** decimalsOf(this.state.supply, 'current');
    this.place.navigate('SheBeiCaoZuoIndexDianYuanCaoZuoAIScreen', { ...this.sidePageParams, fixNumber });
  }

  openDataGroups(): void {
    const { bleName: _, ...params } = this.sidePageParams;
    this.place.navigate('SheBeiCaoZuoIndexDianYuanXiuGaiFenZu02Screen', params);
  }

  openWeather(): void {
    this.place.navigate('SheBeiCaoZuoIndexWeather2Screen', { shebeiValue: this.device, title: this.device.nickName });
  }
}
