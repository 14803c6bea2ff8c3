/** The line to a motor controller: its status as it last told it, over the broker or the LAN, and its commands. */
import { type Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport } from '../kit/link/setOptimistically';
import { commandText } from '../kit/link/commandTexts';
import { BrokerAndLanLink } from '../kit/link/BrokerAndLanLink';
import { isCode, textOf } from '../kit/readings/readings';
import type { DeviceRecord } from '../record';
import { calFreqMQVal, type ValueAndCode, type Quantity } from './codes';
import { isStatusList, parseBusSettings, parseStatus } from './status';

export class MotorLink {
  readonly state = observableState({
    zaiXian: undefined as boolean | undefined,
    guJianVersion: '',
    /** The Wi-Fi module can't reach the controller behind it. */
    tongXunYiChang: false,
    /** Until then the panels do nothing. */
    hasStatus: false,
    ...parseStatus(undefined),
    boTeLv: NaN,
    sheBeiDiZhi: NaN,
  });
  readonly busy: BusyOverlay;
  readonly upgrade: Upgrade;
  private readonly deviceLink: BrokerAndLanLink;

  constructor(
    screen: Screen,
    readonly device: DeviceRecord,
  ) {
    const { macAddress: mac } = device;
    this.busy = new BusyOverlay(screen, { singleTimeout: true });
    this.upgrade = new Upgrade(screen, wifiModuleFirmware(this));
    this.deviceLink = new BrokerAndLanLink(screen, {
      macAddress: mac,
      lan: 'motor',
      onLanReport: report => this.onReport(report),
      reconnectOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      needsData: () => !this.state.hasStatus,
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine, version }) =>
          Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' }),
        [`ClientProducerToServer${mac}`]: ({ param }) => param !== undefined && this.upgrade.applyResult(param),
        [`PROWT${mac}`]: report => {
          this.onReport(report);
          if (isStatusList(report.param)) Object.assign(this.state, parseBusSettings(report.param));
        },
      },
    });
  }

  open() {
    this.deviceLink.open();
  }

  private connectQjMqtt() {
    const { deviceLink } = this;
    const { macAddress: mac } = this.device;
    for (let n = 0; n < 4; n++)
      deviceLink.publish(`findisonline${mac}`, `{"method":"isOnline", "mac": "${mac}", "commandContent": ""}`);
    deviceLink.subscribe(`returnisonline${mac}`, 0);
    this.publishCommand(`{"method":"find", "mac": "${mac}", "time":${DateUtils.getTimeStamp()}}`);
    deviceLink.subscribe(`PROWT${mac}`, 0);
    deviceLink.subscribe(`ClientProducerToServer${mac}`, 1);
    deviceLink.publish(`findport${mac}`, deviceLink.lan.findText());
    deviceLink.subscribe(`returnport${mac}`, deviceLink.lan.returnPortQos);
  }

  private onReport({ param, ERR }: Report) {
    this.state.tongXunYiChang = !isCode(ERR, 0);
    if (isStatusList(param)) applyReport(this.state, { ...parseStatus(param), hasStatus: true });
    this.busy.hide();
  }

  private publishCommand(text: string) {
    this.deviceLink.publish(`APPWT${this.device.macAddress}`, text);
  }

  /** The value goes out bare, also a word. */
  commonSingleMessage(method: string, value: number | string) {
    this.busy.commandThenShow(this.deviceLink, () => {
      this.busy.delayShowing();
      this.publishCommand(commandText(method, value));
    });
  }

  commonArrayMessage(method: string, [value, code]: ValueAndCode) {
    this.commonSingleMessage(method, `[${value},${code}]`);
  }

  /** For the Modbus side. */
  wenDuSheBeiSet(method: 'rate' | 'slaveadd', value: number) {
    const text = () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`;
    this.busy.command(this.deviceLink, () => this.publishCommand(text()));
  }

  guJianShengJi() {
    this.upgrade.request(this.deviceLink, this.device, { onSend: () => this.busy.caoZuoZhongEnable('upgrade') });
  }

  sendFrequency(method: 'fre' | 'f-n' | 'f-u', { value, unit }: Quantity) {
    this.commonArrayMessage(method, calFreqMQVal(value, unit, this.state.workMode));
  }
}
