/** One relay: its switch, what it does when power comes back, inching, and the PWM output that one product has. */
import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { deviceOf } from '../kit/binding/deviceOf';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceLink } from '../kit/link/DeviceLink';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { Inching } from '../kit/entry/Inching';
import { PowerOnSetting } from '../kit/entry/PowerOnSetting';
import { numberOf } from '../kit/readings/numberOf';
import { itemAt, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { requestInchingSetting, parsePwmReport, sendDuty, sendPwmSwitch, toggleRelay } from './relay';

export class RelaySwitch extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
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
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this, () => requestInchingSetting(this));
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly powerOn = new PowerOnSetting(this, status => this.upShangDianStatus(status));

  readonly link = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian'],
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
    needsData: () => this.state.kaiGuan === undefined || this.powerOn.state.shangDianStatus === 99,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = textOf(version) || this.state.guJianVersion;
      },
      [`returnnowstatus${this.mac}`]: report => {
        this.busy.hide();
        applyReport(this.state, { kaiGuan: report.switch === 'open' });
      },
      [`returnversion${this.mac}`]: ({ version }) => (this.state.guJianVersion ||= textOf(version) ?? ''),
      [`returnupdate${this.mac}`]: ({ update }) => this.upgrade.applyResult(update),
      [`returnsdstatus${this.mac}`]: ({ state }) => {
        this.powerOn.state.shangDianStatus = numberOf(state);
        this.busy.hide();
      },
      [`returnselflock${this.mac}`]: ({ param }) => {
        if (!Array.isArray(param)) return;
        this.inching.applyReport(itemAt(param, 0), itemAt(param, 1));
        this.busy.hide();
      },
      [`returnpwmduty${this.mac}`]: report => {
        applyReport(this.state, parsePwmReport(report));
        this.busy.hide();
      },
    },
  });

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override onClose() {
    emit('findnowstatus', this.mac);
    emit('refSheBeiFenLei');
  }

  kaiGuan() {
    toggleRelay(this);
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
    const showOverlay = () => busy.showWithoutTimeout();
    this.inching.save(link, showOverlay, (mode, seconds) =>
      link.publish(`setselflock${mac}`, `{"method":"update","MAC":"${mac}","param":["${mode}","${seconds}"]}`),
    );
  }

  setZhanKongBi(duty: number) {
    this.busy.showWithoutTimeout();
    this.link.command(() => sendDuty(this, duty));
  }

  setZhanKongBiSwich(on: boolean) {
    this.busy.showWithoutTimeout();
    setOptimistically(this, this.state, 'zhanKongBiQiYong', on, () => this.link.command(() => sendPwmSwitch(this, on)));
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device);
  }
}
