/** The screen of a single relay. One product also has a PWM output. */
import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit, reloadDeviceList } from '../../shell/events';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { BrokerLink } from '../kit/link/BrokerLink';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { Inching } from '../kit/entry/Inching';
import { PowerOnSetting, unknownPowerOnState } from '../kit/entry/PowerOnSetting';
import { parseNumber } from '../kit/readings/parseNumber';
import { itemAt, parseShortText } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { queryInchingSetting, parsePwmReport, sendPwmDuty, sendPwmSwitchState, toggleRelay } from './relayMessages';

export class RelaySwitch extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** Whether the device is online. `undefined` until the device reports it. */
    zaiXian: undefined as boolean | undefined,
    /** Whether the relay is on. `undefined` until the device reports it. */
    kaiGuan: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. Empty until the device reports it. */
    guJianVersion: '',
    /** Whether the PWM output is on. `undefined` until the device reports it. */
    zhanKongBiQiYong: undefined as boolean | undefined,
    /** The duty cycle of the PWM output, in percent. */
    duty: 0,
    /** Whether the dialog that explains the power-on state is open. */
    shangDianBaoChiTiShiVisible: false,
  });
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this, () => queryInchingSetting(this));
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly powerOn = new PowerOnSetting(this, status => this.upShangDianStatus(status));

  readonly link = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian'],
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
    needsData: () => this.state.kaiGuan === undefined || this.powerOn.state.shangDianStatus === unknownPowerOnState,
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = parseShortText(version) || this.state.guJianVersion;
      },
      [`returnnowstatus${this.mac}`]: report => {
        this.busy.hide();
        applyReport(this.state, { kaiGuan: report.switch === 'open' });
      },
      [`returnversion${this.mac}`]: ({ version }) => {
        if (!this.state.guJianVersion) this.state.guJianVersion = parseShortText(version) ?? '';
      },
      [`returnupdate${this.mac}`]: ({ update }) => this.upgrade.applyResultCode(update),
      [`returnsdstatus${this.mac}`]: ({ state }) => {
        this.powerOn.state.shangDianStatus = parseNumber(state);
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
    this.binding.loadShareCount();
    this.schedules.load();
  }

  protected override onClose() {
    // Query the relay's status for its tile, and reload the device list.
    emit('findnowstatus', this.mac);
    reloadDeviceList();
  }

  /** Switches the relay on or off. */
  kaiGuan() {
    toggleRelay(this);
  }

  /** Sets the power-on state, an index in `powerOnOptions`. */
  upShangDianStatus(status: number) {
    this.link.sendWhenConnected(() =>
      this.link.publish(
        `updatesdstatus${this.mac}`,
        `{method: "updatesdstatus", mac: "${this.mac}", state: ${status}}`,
      ),
    );
  }

  /** Sends the inching setting that the user has entered in the dialog. */
  jiDianQiZiSuoUpdate() {
    const { link, busy, mac } = this;
    this.inching.save(link, busy, (mode, seconds) =>
      link.publish(`setselflock${mac}`, `{"method":"update","MAC":"${mac}","param":["${mode}","${seconds}"]}`),
    );
  }

  /** Sets the duty cycle of the PWM output, in percent. */
  setZhanKongBi(duty: number) {
    this.busy.showThenSend(this.link, () => sendPwmDuty(this, duty));
  }

  /** Switches the PWM output on or off. */
  setZhanKongBiSwich(on: boolean) {
    const send = () => sendPwmSwitchState(this, on);
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'zhanKongBiQiYong', on, () => this.link.sendWhenConnected(send));
  }

  /** Upgrades the firmware of the Wi-Fi module. */
  guJianShengJi() {
    this.upgrade.requestWifiUpgrade(this.link, this.device);
  }
}
