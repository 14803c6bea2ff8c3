/** The AC power meter: commands over the broker; reports over the broker and the LAN, and each of them counts. */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { emit } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { deviceOf } from '../../kit/binding/deviceOf';
import { daoChuShuJu } from '../../kit/history/writeCsv';
import { commandText } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { hasJustChanged, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { shiftAndRound } from '../../kit/readings/decimals';
import { deviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { ExportRow } from '../exportRows';
import type { SettingsPageParams } from '../params';
import { type ChartPoint, createChartOption, appendPoint } from './meterChart';
import { type AcMeterRecord, createMeterRow, parseMeterRecord } from './meterRecord';

type SwitchName = 'relay' | 'beep' | 'charge' | 'lock';

export class AcMeter extends Screen<DeviceParams> {
  private readonly device = deviceOf(this);
  private readonly mac = this.device.macAddress;
  readonly state = observableState({
    zaiXian: false,
    record: {} as AcMeterRecord,
    /** Records since the screen opened. */
    shangChuanTiaoShu: 0,
    chartOption: undefined as ChartOption | undefined,
  });
  readonly switches = observableState<{ [N in SwitchName]?: number }>({});
  private guJianVersion = '';
  private dianYaData: readonly ChartPoint[] = [];
  private dianLiuData: readonly ChartPoint[] = [];
  /** Never copied and not watched: a day brings tens of thousands. */
  private readonly daoChuData: ExportRow[] = [];
  /** No cover is drawn for it, so taps go on while it lasts. */
  private readonly busy = new BusyOverlay(this, { singleTimeout: 'anew', toast: true });

  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'acMeter',
    onLanReport: report => this.updateChartData(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => this.state.record.relay === undefined,
    onMessage: ({ destinationName }) => destinationName === `PROWT${this.mac}` && this.busy.hide(),
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.guJianVersion = asOptionalText(version) ?? '';
      },
      [`PROWT${this.mac}`]: report => this.updateChartData(report),
    },
  });

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private connectQjMqtt(): void {
    const { link, mac } = this;
    link.keepSubscribed(`PROWT${mac}`, 1);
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
    const record = MAC === this.mac && parseMeterRecord(param);
    if (!record) return;
    const now = new Date();
    this.dianYaData = appendPoint(this.dianYaData, now, shiftAndRound(record.voltage, 2, 2));
    this.dianLiuData = appendPoint(this.dianLiuData, now, shiftAndRound(record.current, 3, 3));
    this.daoChuData.push(createMeterRow(record, now));
    runInAction(() => {
      const { relay, beep, charge, lock } = record;
      applyReport(this.switches, { relay, beep, charge, lock });
      this.state.record = record;
      this.state.shangChuanTiaoShu++;
      this.state.chartOption = createChartOption(this.dianYaData, this.dianLiuData);
    });
  }

  /** Its wait begins at the tap, also while the broker is away. */
  onOFF(word: 'open' | 'close'): void {
    if (hasJustChanged(this.switches, 'relay')) return;
    this.busy.caoZuoZhongEnable();
    this.setSwitch('relay', word === 'open' ? 1 : 0, `"${word}"`);
  }

  setSwitch(name: SwitchName, value: 0 | 1, param: string | number = value): void {
    setOptimistically(this, this.switches, name, value, () => this.commonSingleMessage(name, param));
  }

  commonSingleMessage(method: string, param: string | number): void {
    this.busy.commandThenShow(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, param)));
  }

  daoChuShuJu(): Promise<void> {
    const rows = this.daoChuData.map(row => row.slice(0, 3));
    return daoChuShuJu(this.device.nickName, 'Day,Time,Voltage(V)', rows);
  }

  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen', {
      ...deviceSettingsParams(this.device),
      guJianVersion: this.guJianVersion,
      daoChuData: this.daoChuData,
    } satisfies Partial<SettingsPageParams>);
  }
}
