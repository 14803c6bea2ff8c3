/** The AC power meter: commands over the broker; reports over the broker and the LAN, and each of them counts. */
import { runInAction } from 'mobx';

import { Screen, watched } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';
import { maybeText } from '../../../shell/backEnd/records';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { deviceOf } from '../../kit/binding/deviceOf';
import { daoChuShuJu } from '../../kit/history/csv';
import { commandText } from '../../kit/line/texts';
import { Busy } from '../../kit/line/Busy';
import { TwoWayLink } from '../../kit/line/TwoWayLink';
import { hasJustTurned, takeIn, turn } from '../../kit/line/turn';
import { scaled } from '../../kit/readings/decimals';
import { aboutDevice } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { ExportRow } from '../exportRows';
import type { SettingsPageParams } from '../params';
import { type ChartPoint, meterOption, withPoint } from './meterChart';
import { type AcMeterRecord, meterRow, readMeter } from './meterRecord';

type SwitchName = 'relay' | 'beep' | 'charge' | 'lock';

export class AcMeter extends Screen<DeviceParams> {
  private readonly device = deviceOf(this);
  private readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: false,
    record: {} as AcMeterRecord,
    /** Records since the screen opened. */
    shangChuanTiaoShu: 0,
    chartOption: undefined as ChartOption | undefined,
  });
  readonly switches = watched<{ [N in SwitchName]?: number }>({});
  private guJianVersion = '';
  private dianYaData: readonly ChartPoint[] = [];
  private dianLiuData: readonly ChartPoint[] = [];
  /** Never copied and not watched: a day brings tens of thousands. */
  private readonly daoChuData: ExportRow[] = [];
  /** No cover is drawn for it, so taps go on while it lasts. */
  private readonly wait = new Busy(this, { oneTimer: 'anew', toast: true });

  private readonly link: TwoWayLink = new TwoWayLink(this, {
    macAddress: this.mac,
    lan: 'acMeter',
    overLan: report => this.updateChartData(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    lacks: () => this.state.record.relay === undefined,
    heard: ({ destinationName }) => destinationName === `PROWT${this.mac}` && this.wait.answered(),
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.guJianVersion = maybeText(version) ?? '';
      },
      [`PROWT${this.mac}`]: report => this.updateChartData(report),
    },
  });

  protected override open() {
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  private connectQjMqtt(): void {
    const { link, mac } = this;
    link.reliesOn(`PROWT${mac}`, 1);
    link.subscribe(`returnisonline${mac}`, 0);
    link.subscribe(`returnport${mac}`, link.lan.returnPortQos);
    link.publish(`findisonline${mac}`, '');
    this.find();
    link.publish(`findport${mac}`, link.lan.findText());
  }

  private find(): void {
    this.link.publish(`APPWT${this.mac}`, `{"method":"find", "time":${DateUtils.getTimeStamp()}}`);
  }

  private updateChartData({ MAC, param }: Report): void {
    const record = MAC === this.mac && readMeter(param);
    if (!record) return;
    const now = new Date();
    this.dianYaData = withPoint(this.dianYaData, now, scaled(record.voltage, 2, 2));
    this.dianLiuData = withPoint(this.dianLiuData, now, scaled(record.current, 3, 3));
    this.daoChuData.push(meterRow(record, now));
    runInAction(() => {
      const { relay, beep, charge, lock } = record;
      takeIn(this.switches, { relay, beep, charge, lock });
      this.state.record = record;
      this.state.shangChuanTiaoShu++;
      this.state.chartOption = meterOption(this.dianYaData, this.dianLiuData);
    });
  }

  /** Its wait begins at the tap, also while the broker is away. */
  onOFF(word: 'open' | 'close'): void {
    if (hasJustTurned(this.switches, 'relay')) return;
    this.wait.caoZuoZhongEnable();
    this.switchTo('relay', word === 'open' ? 1 : 0, `"${word}"`);
  }

  switchTo(name: SwitchName, value: 0 | 1, param: string | number = value): void {
    turn(this, this.switches, name, value, () => this.commonSingleMessage(name, param));
  }

  commonSingleMessage(method: string, param: string | number): void {
    this.wait.commandThenCover(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, param)));
  }

  daoChuShuJu(): Promise<void> {
    const rows = this.daoChuData.map(row => row.slice(0, 3));
    return daoChuShuJu(this.device.nickName, 'Day,Time,Voltage(V)', rows);
  }

  gengDuoCaoZuo(): void {
    this.place.navigate('SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen', {
      ...aboutDevice(this.device),
      guJianVersion: this.guJianVersion,
      daoChuData: this.daoChuData,
    } satisfies Partial<SettingsPageParams>);
  }
}
