/** The screen of a power-on stick, which switches a computer on and off and reports the computer's state. */
import { Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { reloadDeviceList } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { parseNumber } from '../kit/readings/parseNumber';
import { formatUnixTime } from '../kit/link/commandTexts';
import { Inching } from '../kit/entry/Inching';
import { clampIntegerText } from '../kit/entry/numberText';
import type { DeviceParams } from '../record';
import { createStatusListLink } from './createStatusListLink';

/** What the stick does to the computer. Each action is also the method of its command. */
export type PcAction = 'poweron' | 'softoff' | 'forceoff' | 'restart';

/**
 * Makes the stick shut down the computer after a delay. This works like a relay's inching, but the delay is in whole
 * minutes, and there is no toast after saving.
 */
class AutoOffSetting extends Inching {
  override setMinutes(text: string) {
    this.form.changeSettings({ baoChiShiJianFen: clampIntegerText(text, '1', '9999') });
  }

  protected override onSaved() {}
}

export class PcStick extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  /** The switches are `undefined` until the stick reports them. */
  readonly state = observableState({
    /** Whether the stick is online. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** The code of the computer's present state, see `PcState`. `NaN` until the stick reports it. */
    dangQianZhuangTai: NaN,
    /** Whether the computer starts when power returns. */
    shangDianZiDongKaiJi: undefined as boolean | undefined,
    /** Whether the user gets notices from this device by WeChat or email. */
    weixinNotice: undefined as boolean | undefined,
    /** Whether the button on the stick is disabled. */
    jinZhiShouDongGuanJi: undefined as boolean | undefined,
  });
  readonly autoOff = new AutoOffSetting(this, () =>
    this.link.sendWhenConnected(() => this.publishCommand('{"method":"find"}')),
  );
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  readonly link = createStatusListLink(this, status => this.applyStatus(status));

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.loadShareCount();
    this.schedules.load();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  private applyStatus([activity, startsOnPower, notice, keyLock, autoOff, minutes]: unknown[]) {
    applyReport(this.state, {
      dangQianZhuangTai: parseNumber(activity),
      shangDianZiDongKaiJi: parseNumber(startsOnPower) === 1,
      weixinNotice: notice === 1,
      jinZhiShouDongGuanJi: parseNumber(keyLock) === 1,
    });
    this.autoOff.applyReport(parseNumber(autoOff) === 1 ? 1 : 0, parseNumber(minutes) * 60);
    this.busy.hide();
  }

  private publishCommand(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  /** Asks the user to confirm the action, then sends it. */
  confirmAndSendAction(method: PcAction, question: TextKey) {
    alert(t('SC1000318'), t(question), [
      { text: t('SC1000321') },
      { text: t('SC1000320'), onPress: () => this.setDevice(method, '') },
    ]);
  }

  /** Sends a command that the stick confirms with a status report. */
  setDevice(method: string, param: '' | '0' | '1') {
    this.busy.showThenSend(this.link, () => this.publishCommand(`{"method":"${method}","param":"${param}"}`));
  }

  /** Sets whether the computer starts when power returns. */
  setBootOnPower(on: boolean) {
    setOptimistically(this, this.state, 'shangDianZiDongKaiJi', on, () => this.setDevice('boot', on ? '1' : '0'));
  }

  /** Disables or enables the button on the stick. */
  setKeyLock(on: boolean) {
    setOptimistically(this, this.state, 'jinZhiShouDongGuanJi', on, () => this.setDevice('manual', on ? '1' : '0'));
  }

  /** Turns notices by WeChat or email on or off. */
  setWeiXinNotice(on: boolean) {
    const send = () => this.publishCommand(`{"method":"wechat","param":${on ? 1 : 0}, "time":${formatUnixTime()}}`);
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.link.sendWhenConnected(send));
  }

  /** Sends the setting for shutting down the computer after a delay, as the user has entered it in the dialog. */
  jiDianQiZiSuoUpdate() {
    this.autoOff.save(this.link, this.busy, (mode, seconds) => {
      const minutes = Math.trunc(seconds / 60);
      this.publishCommand(`{"method":"wself","time":${formatUnixTime()},"param":["${mode}","${minutes}"]}`);
    });
  }

  /** Upgrades the firmware of the Wi-Fi module. */
  guJianShengJi() {
    this.upgrade.requestWifiUpgrade(this.link, this.device, {
      formatCommand: wifiUploadCommand,
      overlay: t('SC1000160'),
    });
  }
}
