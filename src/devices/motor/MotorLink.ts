/** Connects the motor's screen to the controller: keeps the last reported status, and sends commands. */
import { type Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport } from '../kit/link/setOptimistically';
import { formatCommand } from '../kit/link/commandTexts';
import { BrokerAndLanLink } from '../kit/link/BrokerAndLanLink';
import { equalsCode, parseShortText } from '../kit/readings/readings';
import type { DeviceRecord } from '../record';
import { calFreqMQVal, type ValueAndCode, type Quantity } from './quantities';
import { isStatusList, parseBusSettings, parseStatus } from './status';

/** How many times the app sends the query whether the controller is online. */
const onlineQueryCount = 4;

export class MotorLink {
  readonly state = observableState({
    /** Whether the controller is online. `undefined` until the app knows it. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** Whether the Wi-Fi module can't reach the controller behind it. */
    tongXunYiChang: false,
    /** Whether the controller has reported its status. The controls do nothing before that. */
    hasStatus: false,
    ...parseStatus(undefined),
    /** The baud rate on the Modbus, between the Wi-Fi module and the controller. */
    boTeLv: NaN,
    /** The controller's address on the Modbus. */
    sheBeiDiZhi: NaN,
  });
  readonly busy: BusyOverlay;
  readonly upgrade: Upgrade;
  private readonly link: BrokerAndLanLink;

  constructor(
    screen: Screen,
    readonly device: DeviceRecord,
  ) {
    const { macAddress: mac } = device;
    this.busy = new BusyOverlay(screen);
    this.upgrade = new Upgrade(screen, wifiModuleFirmware(this));
    this.link = new BrokerAndLanLink(screen, {
      macAddress: mac,
      lan: 'motor',
      onLanReport: report => this.onReport(report),
      refreshOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      needsData: () => !this.state.hasStatus,
      reportHandlers: {
        [`returnisonline${mac}`]: ({ isOnLine, version }) => {
          this.state.zaiXian = Boolean(isOnLine);
          this.state.guJianVersion = parseShortText(version) || this.state.guJianVersion;
        },
        [`ClientProducerToServer${mac}`]: ({ param }) => {
          if (param !== undefined) this.upgrade.applyResultCode(param);
        },
        [`PROWT${mac}`]: report => {
          this.onReport(report);
          if (isStatusList(report.param)) Object.assign(this.state, parseBusSettings(report.param));
        },
      },
    });
  }

  open() {
    this.link.open();
  }

  /** Subscribes to the controller's topics and sends the first queries. `BrokerLinkOptions` says when this runs. */
  private connectQjMqtt() {
    const { link } = this;
    const { macAddress: mac } = this.device;
    for (let n = 0; n < onlineQueryCount; n++)
      link.publish(`findisonline${mac}`, `{"method":"isOnline", "mac": "${mac}", "commandContent": ""}`);
    link.subscribe(`returnisonline${mac}`, 0);
    this.publishCommand(`{"method":"find", "mac": "${mac}", "time":${DateUtils.getTimeStamp()}}`);
    link.subscribe(`PROWT${mac}`, 0);
    link.subscribe(`ClientProducerToServer${mac}`, 1);
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
    link.subscribe(`returnport${mac}`, link.lan.returnPortQos);
  }

  private onReport({ param, ERR }: Report) {
    this.state.tongXunYiChang = !equalsCode(ERR, 0);
    if (isStatusList(param)) applyReport(this.state, { ...parseStatus(param), hasStatus: true });
    this.busy.hide();
  }

  private publishCommand(text: string) {
    this.link.publish(`APPWT${this.device.macAddress}`, text);
  }

  /** Sends a command with one value. Text values are sent without quotes. */
  commonSingleMessage(method: string, value: number | string) {
    this.busy.sendWithOverlay(this.link, () => {
      this.busy.delayShowing();
      this.publishCommand(formatCommand(method, value));
    });
  }

  /** Sends a command with a value and its code. */
  commonArrayMessage(method: string, [value, code]: ValueAndCode) {
    this.commonSingleMessage(method, `[${value},${code}]`);
  }

  /** Changes the baud rate or the controller's address on the Modbus. */
  wenDuSheBeiSet(method: 'rate' | 'slaveadd', value: number) {
    const text = () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`;
    this.busy.showThenSend(this.link, () => this.publishCommand(text()));
  }

  /** "Firmware upgrade" of the Wi-Fi module. */
  guJianShengJi() {
    this.upgrade.requestWifiUpgrade(this.link, this.device, {
      onSend: () => this.busy.caoZuoZhongEnable('upgrade'),
    });
  }

  sendFrequency(method: 'fre' | 'f-n' | 'f-u', { value, unit }: Quantity) {
    this.commonArrayMessage(method, calFreqMQVal(value, unit, this.state.workMode));
  }
}
