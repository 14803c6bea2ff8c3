/**
 * The screen of an AC power meter. Commands go over the broker. Reports arrive over the broker and the LAN.
 */
import { runInAction } from 'mobx';

import { Screen, observableState } from '../../../navigation/Screen';
import { DateUtils } from '../../../shell/dates';
import { reloadDeviceList } from '../../../shell/events';
import type { Report } from '../../../shell/links/report';
import { asOptionalText } from '../../../shell/backEnd/records';
import type { ChartOption } from '../../../widgets/charts/ChartWebView';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { daoChuShuJu } from '../../kit/history/writeCsv';
import { formatCommand } from '../../kit/link/commandTexts';
import { BusyOverlay } from '../../kit/link/BusyOverlay';
import { BrokerAndLanLink } from '../../kit/link/BrokerAndLanLink';
import { isTapForOldValue, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { formatRawNumber } from '../../kit/readings/decimals';
import { createDeviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { ExportRow } from '../exportRows';
import type { SettingsPageParams } from '../params';
import { type ChartPoint, createChartOption, appendPoint } from './meterChart';
import { type AcMeterRecord, createMeterExportRow, parseMeterRecord } from './meterRecord';

/** The longest time between two reports of the same measurement, in ms. */
const maxRepetitionDelay = 10_000;

type SwitchName = 'relay' | 'beep' | 'charge' | 'lock';

export class AcMeter extends Screen<DeviceParams> {
  private readonly device = deviceFromParams(this);
  private readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** Whether the meter is online. `undefined` until the broker delivers its online status. */
    zaiXian: undefined as boolean | undefined,
    record: {} as AcMeterRecord,
    /** The number of measurements since the screen was opened. */
    shangChuanTiaoShu: 0,
    chartOption: undefined as ChartOption | undefined,
  });
  readonly switches = observableState<{ [N in SwitchName]?: number }>({});
  /** The firmware version of the Wi-Fi module. */
  private guJianVersion = '';
  /** The voltages in the chart. */
  private dianYaData: readonly ChartPoint[] = [];
  /** The currents in the chart. */
  private dianLiuData: readonly ChartPoint[] = [];
  /**
   * The rows for the data export. They aren't observable and are never copied, because a day adds tens of thousands of
   * them.
   */
  private readonly daoChuData: ExportRow[] = [];
  /** The latest measurements as text, and when they were recorded. */
  private recentMeasurements: readonly { values: string; time: number }[] = [];
  /** Only shows a toast if the meter doesn't reply. The view draws no overlay, so the user can go on tapping. */
  private readonly busy = new BusyOverlay(this);

  private readonly link: BrokerAndLanLink = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'acMeter',
    onLanReport: report => this.updateChartData(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => this.state.record.relay === undefined,
    onMessage: ({ destinationName }) => {
      if (destinationName === `PROWT${this.mac}`) this.busy.hide();
    },
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.guJianVersion = asOptionalText(version) || this.guJianVersion;
      },
      [`PROWT${this.mac}`]: report => this.updateChartData(report),
    },
  });

  protected override onOpen() {
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.link.open();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** Subscribes to the meter's topics and sends the first queries. */
  private connectQjMqtt(): void {
    const { link, mac } = this;
    link.keepSubscribed(`PROWT${mac}`, 1);
    link.subscribe(`returnisonline${mac}`, 0);
    link.subscribe(`returnport${mac}`, link.lan.returnPortQos);
    link.publish(`findisonline${mac}`, '');
    this.queryStatus();
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
  }

  /** Queries the status. The meter replies on "PROWT". */
  private queryStatus(): void {
    this.link.publish(`APPWT${this.mac}`, `{"method":"find", "time":${DateUtils.getTimeStamp()}}`);
  }

  /** Handles a report: updates the readings, the chart and the rows for the data export. */
  private updateChartData({ MAC, param }: Report): void {
    if (MAC !== this.mac) return;
    const record = parseMeterRecord(param);
    if (!record) return;
    runInAction(() => {
      const { relay, beep, charge, lock } = record;
      applyReport(this.switches, { relay, beep, charge, lock });
      this.state.record = record;
      const isNew = this.rememberMeasurement(record);
      if (isNew) this.recordMeasurement(record);
    });
  }

  /**
   * Returns whether a measurement is new. The meter reports each one several times: over the broker and the LAN, and as
   * the reply to the queries and keep-alives of each phone. With a slow connection, the next measurement may arrive in
   * between.
   */
  private rememberMeasurement(record: AcMeterRecord): boolean {
    const values = JSON.stringify(record);
    const time = performance.now();
    this.recentMeasurements = this.recentMeasurements.filter(recent => time - recent.time < maxRepetitionDelay);
    const isNew = this.recentMeasurements.every(recent => recent.values !== values);
    if (isNew) this.recentMeasurements = [...this.recentMeasurements, { values, time }];
    return isNew;
  }

  private recordMeasurement(record: AcMeterRecord): void {
    const now = new Date();
    this.dianYaData = appendPoint(this.dianYaData, now, formatRawNumber(record.voltage, 2));
    this.dianLiuData = appendPoint(this.dianLiuData, now, formatRawNumber(record.current, 3));
    this.daoChuData.push(createMeterExportRow(record, now));
    this.state.shangChuanTiaoShu++;
    this.state.chartOption = createChartOption(this.dianYaData, this.dianLiuData);
  }

  /** Turns the output on or off. The timeout for the reply starts at once, even while the broker is disconnected. */
  onOFF(word: 'open' | 'close'): void {
    if (isTapForOldValue(this.switches, 'relay')) return;
    this.busy.caoZuoZhongEnable();
    this.setSwitch('relay', word === 'open' ? 1 : 0, `"${word}"`);
  }

  /** Shows the new state at once, and sends the command. Pass `param` if the command needs a word instead of 0 or 1. */
  setSwitch(name: SwitchName, value: 0 | 1, param: string | number = value): void {
    setOptimistically(this, this.switches, name, value, () => this.commonSingleMessage(name, param));
  }

  /** Sends a command with one value. */
  commonSingleMessage(method: string, param: string | number): void {
    this.busy.sendWithOverlay(this.link, () => this.link.publish(`APPWT${this.mac}`, formatCommand(method, param)));
  }

  /** Exports the voltages. */
  daoChuShuJu(): Promise<void> {
    // The first three cells of a row are the day, the time and the voltage.
    const rows = this.daoChuData.map(row => row.slice(0, 3));
    return daoChuShuJu(this.device.nickName, 'Day,Time,Voltage(V)', rows);
  }

  /** Opens the settings page. */
  gengDuoCaoZuo(): void {
    this.navigation.navigate('SheBeiCaoZuoIndexJiaoLiuDianYuanCaoZuoScreen', {
      ...createDeviceSettingsParams(this.device),
      guJianVersion: this.guJianVersion,
      daoChuData: this.daoChuData,
    } satisfies Partial<SettingsPageParams>);
  }
}
