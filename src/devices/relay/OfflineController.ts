/**
 * The screen of an offline controller: a relay that reports its whole status as one list. "Offline" is only part of the
 * product's name. The device is controlled over the network like any other.
 */
import { Screen, observableState } from '../../navigation/Screen';
import { reloadDeviceList } from '../../shell/events';
import { t } from '../../shell/i18n';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { Inching } from '../kit/entry/Inching';
import { PowerOnSetting } from '../kit/entry/PowerOnSetting';
import { wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { formatUnixTime } from '../kit/link/commandTexts';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { parseNumber } from '../kit/readings/parseNumber';
import { equalsCode } from '../kit/readings/readings';
import { Schedules } from '../kit/schedules/Schedules';
import type { DeviceParams } from '../record';
import { createStatusListLink } from './createStatusListLink';
import { queryInchingSetting, parsePwmReport, sendPwmDuty, sendPwmSwitchState, toggleRelay } from './relayMessages';

export class OfflineController extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  /** Values that may be `undefined` are unknown until the device reports them. */
  readonly state = observableState({
    /** Whether the device is online. */
    zaiXian: undefined as boolean | undefined,
    /** Whether the relay is on. */
    kaiGuan: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** Whether the user gets notices from this device by WeChat or email. */
    weixinNotice: undefined as boolean | undefined,
    /** Whether the indicator lamp is on. */
    zhiShiDeng: undefined as boolean | undefined,
    /** Whether the PWM output is on. */
    zhanKongBiQiYong: undefined as boolean | undefined,
    /** The duty cycle of the PWM output, in percent. */
    duty: 0,
  });
  /** Blocks the screen while a command runs. */
  readonly busy = new BusyOverlay(this);
  /** Renames the device and counts its shares. */
  readonly binding = new DeviceBinding(this, this.device);
  /** Counts the device's timers, delays and loops, and opens their screens. */
  readonly schedules = new Schedules(this, this.device);
  /** With inching, the relay switches itself off after a hold time. */
  readonly inching = new Inching(this, () => queryInchingSetting(this));
  /** The power-on state: what the relay does when power returns. */
  readonly powerOn = new PowerOnSetting(this, status => this.upShangDianStatus(status));
  /** Upgrades the firmware of the Wi-Fi module. */
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  /** Receives the device's reports and sends commands. */
  readonly link = createStatusListLink(this, status => this.applyStatus(status), {
    [`returnpwmduty${this.mac}`]: report => {
      applyReport(this.state, parsePwmReport(report));
      this.busy.hide();
    },
  });

  protected override onOpen() {
    this.link.open();
    this.binding.loadShareCount();
    this.schedules.load();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /**
   * Shows the reported status. Most values may be numbers or texts, but the relay and the notices count as on only for
   * the number 1, not for the text "1".
   */
  private applyStatus(status: unknown[]) {
    const [relay, powerOn, notice, inching, holdTime, , , lamp] = status;
    applyReport(this.state, {
      kaiGuan: relay === 1,
      weixinNotice: notice === 1,
      // 0 means that the lamp is on. Some controllers don't report it. It then counts as off until the user switches it
      // on.
      zhiShiDeng: lamp === undefined ? Boolean(this.state.zhiShiDeng) : equalsCode(lamp, 0),
    });
    this.powerOn.state.shangDianStatus = parseNumber(powerOn);
    this.inching.applyReport(inching, holdTime);
    this.busy.hide();
  }

  /**
   * Sends a command. `text` contains the time when the command is sent, and the command may have to wait for the
   * connection. So create `text` and call this function in the callback of `link.sendWhenConnected`, not before.
   */
  private publishCommand(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  /** Switches the relay on or off. */
  kaiGuan() {
    toggleRelay(this);
  }

  /** Sets the duty cycle of the PWM output, in percent. */
  setZhanKongBi(duty: number) {
    this.busy.sendWithOverlay(this.link, () => sendPwmDuty(this, duty));
  }

  /** Switches the PWM output on or off. */
  setZhanKongBiSwich(on: boolean) {
    const send = () => sendPwmSwitchState(this, on);
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'zhanKongBiQiYong', on, () => this.link.sendWhenConnected(send));
  }

  /** Turns notices by WeChat or email on or off. */
  setWeiXinNotice(on: boolean) {
    const send = () => this.publishCommand(`{"method":"wechat","param":${on ? 1 : 0}, "time":"${formatUnixTime()}"}`);
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.link.sendWhenConnected(send));
  }

  /** Switches the indicator lamp. For the device, 0 means "on" and 1 means "off". */
  setZhiShiDeng(lamp: 0 | 1) {
    const send = () => this.publishCommand(`{"method":"led",param: ${lamp}, "time":"${formatUnixTime()}"}`);
    setOptimistically(this, this.state, 'zhiShiDeng', lamp === 0, () => this.busy.sendWithOverlay(this.link, send));
  }

  /** Sets the power-on state, an index in `powerOnOptions`. */
  upShangDianStatus(status: number) {
    const send = () => this.publishCommand(`{"method":"poweron","param":${status}, "time":${formatUnixTime()}}`);
    this.link.sendWhenConnected(send);
  }

  /** Sends the inching setting that the user has entered in the dialog. */
  jiDianQiZiSuoUpdate() {
    const send = (mode: number, seconds: number) =>
      this.publishCommand(`{"method":"wself","time":"${formatUnixTime()}","param":["${mode}","${seconds}"]}`);
    this.inching.save(this.link, this.busy, send);
  }

  /** Upgrades the firmware of the Wi-Fi module. */
  guJianShengJi() {
    this.upgrade.requestWifiUpgrade(this.link, this.device, {
      formatCommand: wifiUploadCommand,
      overlay: t('SC1000160'),
    });
  }
}
