/** One relay: its switch, what it does when power comes back, inching, and the PWM output that one product has. */
import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { deviceOf } from '../kit/binding/deviceOf';
import { Busy } from '../kit/line/Busy';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { takeIn, turn } from '../kit/line/turn';
import { DeviceLink } from '../kit/line/DeviceLink';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Inching } from '../kit/entry/Inching';
import { PowerOn } from '../kit/entry/PowerOn';
import { numberOf } from '../kit/readings/numberOf';
import { at, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { askInching, pwmOf, sendDuty, sendPwmSwitch, toggle } from './relay';

export class RelaySwitch extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    kaiGuan: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware; empty until reported. */
    guJianVersion: '',
    /** The PWM output is on; nothing until the device has told. */
    zhanKongBiQiYong: undefined as boolean | undefined,
    /** Its duty in percent. */
    duty: 0,
    shangDianBaoChiTiShiVisible: false,
  });
  readonly busy = new Busy(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this, () => askInching(this));
  readonly upgrade = new Upgrade(this, moduleOf(this));
  readonly powerOn = new PowerOn(this, status => this.upShangDianStatus(status));

  readonly link = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian'],
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(
        `findnowstatus${mac}`,
        `{method: "getStatus", mac: "${mac}", commandContent: "","time":${DateUtils.getTimeStamp()}}`,
      );
      link.subscribe(`returnnowstatus${mac}`, 1);
      link.subscribe(`returnversion${mac}`, 1);
      link.subscribe(`returnupdate${mac}`, 1);
      link.publish(`findsdstatus${mac}`, `{method: "findsdstatus", mac: "${mac}"}`);
      link.subscribe(`returnsdstatus${mac}`, 1);
      link.subscribe(`returnselflock${mac}`, 1);
      link.subscribe(`returnpwmduty${mac}`, 1);
      link.publish(`readpwmduty${mac}`, `{method: "readpwmduty", mac: "${mac}", commandContent: ""}`);
    },
    lacks: () => this.state.kaiGuan === undefined || this.powerOn.state.shangDianStatus === 99,
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = textOf(version) || this.state.guJianVersion;
      },
      [`returnnowstatus${this.mac}`]: report => {
        this.busy.answered();
        takeIn(this.state, { kaiGuan: report.switch === 'open' });
      },
      [`returnversion${this.mac}`]: ({ version }) => (this.state.guJianVersion ||= textOf(version) ?? ''),
      [`returnupdate${this.mac}`]: ({ update }) => this.upgrade.result(update),
      [`returnsdstatus${this.mac}`]: ({ state }) => {
        this.powerOn.state.shangDianStatus = numberOf(state);
        this.busy.answered();
      },
      [`returnselflock${this.mac}`]: ({ param }) => {
        if (!Array.isArray(param)) return;
        this.inching.reported(at(param, 0), at(param, 1));
        this.busy.answered();
      },
      [`returnpwmduty${this.mac}`]: report => {
        takeIn(this.state, pwmOf(report));
        this.busy.answered();
      },
    },
  });

  protected override open() {
    this.binding.offerRemoval();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('findnowstatus', this.mac);
    emit('refSheBeiFenLei');
  }

  kaiGuan() {
    toggle(this);
  }

  upShangDianStatus(status: number) {
    this.link.command(() =>
      this.link.publish(
        `updatesdstatus${this.mac}`,
        `{method: "updatesdstatus", mac: "${this.mac}", state: ${status}}`,
      ),
    );
  }

  jiDianQiZiSuoUpdate() {
    const { link, busy, mac } = this;
    const cover = () => busy.hold();
    this.inching.save(link, cover, (mode, seconds) =>
      link.publish(`setselflock${mac}`, `{"method":"update","MAC":"${mac}","param":["${mode}","${seconds}"]}`),
    );
  }

  setZhanKongBi(duty: number) {
    this.busy.hold();
    this.link.command(() => sendDuty(this, duty));
  }

  setZhanKongBiSwich(on: boolean) {
    this.busy.hold();
    turn(this, this.state, 'zhanKongBiQiYong', on, () => this.link.command(() => sendPwmSwitch(this, on)));
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device);
  }
}
