/** The line to a motor controller: its status as it last told it, over the broker or the LAN, and its commands. */
import { type Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import type { Report } from '../../shell/links/report';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Busy } from '../kit/line/Busy';
import { takeIn } from '../kit/line/turn';
import { commandText } from '../kit/line/texts';
import { TwoWayLink } from '../kit/line/TwoWayLink';
import { is, textOf } from '../kit/readings/readings';
import type { DeviceRecord } from '../record';
import { calFreqMQVal, type Pair, type Quantity } from './codes';
import { isStatus, readBus, readStatus } from './status';

export class MotorLine {
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    guJianVersion: '',
    /** The Wi-Fi module can't reach the controller behind it. */
    tongXunYiChang: false,
    /** Until then the panels do nothing. */
    hasStatus: false,
    ...readStatus(undefined),
    boTeLv: NaN,
    sheBeiDiZhi: NaN,
  });
  readonly busy: Busy;
  readonly upgrade: Upgrade;
  private readonly link: TwoWayLink;

  constructor(
    screen: Screen,
    readonly device: DeviceRecord,
  ) {
    const { macAddress: mac } = device;
    this.busy = new Busy(screen, { oneTimer: true });
    this.upgrade = new Upgrade(screen, moduleOf(this));
    this.link = new TwoWayLink(screen, {
      macAddress: mac,
      lan: 'motor',
      overLan: report => this.reported(report),
      renewOn: ['refSheBeiZaiXian'],
      connectQjMqtt: () => this.connectQjMqtt(),
      lacks: () => !this.state.hasStatus,
      reports: {
        [`returnisonline${mac}`]: ({ isOnLine, version }) =>
          Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: textOf(version) ?? '' }),
        [`ClientProducerToServer${mac}`]: ({ param }) => param !== undefined && this.upgrade.result(param),
        [`PROWT${mac}`]: report => {
          this.reported(report);
          if (isStatus(report.param)) Object.assign(this.state, readBus(report.param));
        },
      },
    });
  }

  open() {
    this.link.open();
  }

  private connectQjMqtt() {
    const { link } = this;
    const { macAddress: mac } = this.device;
    for (let n = 0; n < 4; n++)
      link.publish(`findisonline${mac}`, `{"method":"isOnline", "mac": "${mac}", "commandContent": ""}`);
    link.subscribe(`returnisonline${mac}`, 0);
    this.tell(`{"method":"find", "mac": "${mac}", "time":${DateUtils.getTimeStamp()}}`);
    link.subscribe(`PROWT${mac}`, 0);
    link.subscribe(`ClientProducerToServer${mac}`, 1);
    link.publish(`findport${mac}`, link.lan.findText());
    link.subscribe(`returnport${mac}`, link.lan.returnPortQos);
  }

  private reported({ param, ERR }: Report) {
    this.state.tongXunYiChang = !is(ERR, 0);
    if (isStatus(param)) takeIn(this.state, { ...readStatus(param), hasStatus: true });
    this.busy.answered();
  }

  private tell(text: string) {
    this.link.publish(`APPWT${this.device.macAddress}`, text);
  }

  /** The value goes out bare, also a word. */
  commonSingleMessage(method: string, value: number | string) {
    this.busy.commandThenCover(this.link, () => {
      this.busy.letThrough();
      this.tell(commandText(method, value));
    });
  }

  commonArrayMessage(method: string, [value, code]: Pair) {
    this.commonSingleMessage(method, `[${value},${code}]`);
  }

  /** For the Modbus side. */
  wenDuSheBeiSet(method: 'rate' | 'slaveadd', value: number) {
    const text = () => `{"method":"${method}","param":${value}, "time":${DateUtils.getTimeStamp()}}`;
    this.busy.command(this.link, () => this.tell(text()));
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { sending: () => this.busy.caoZuoZhongEnable('upgrade') });
  }

  sendFrequency(method: 'fre' | 'f-n' | 'f-u', { value, unit }: Quantity) {
    this.commonArrayMessage(method, calFreqMQVal(value, unit, this.state.workMode));
  }
}
