/** The stick that powers a computer on and off, and tells what the computer is doing. */
import { Screen, observableState } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { numberOf } from '../kit/readings/numberOf';
import { unixTimeText } from '../kit/link/commandTexts';
import { Inching } from '../kit/entry/Inching';
import { clampDigits } from '../kit/entry/numberText';
import type { DeviceParams } from '../record';
import { statusListLink } from './statusListLink';

export type PcAction = 'poweron' | 'softoff' | 'forceoff' | 'restart';

/** The time after which the computer is switched off: in minutes alone, and nothing confirms a save. */
class AutoOff extends Inching {
  override setMinutes(text: string) {
    this.form.change({ baoChiShiJianFen: clampDigits(text, '1', '9999') });
  }

  protected override onSaved() {}
}

export class PcStick extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** A switch is nothing until the stick has told. */
  readonly state = observableState({
    zaiXian: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** What the computer is doing; no number until the device has told. */
    dangQianZhuangTai: NaN,
    /** The computer starts when power comes back. */
    shangDianZiDongKaiJi: undefined as boolean | undefined,
    /** Tells the owner by WeChat or e-mail. */
    weixinNotice: undefined as boolean | undefined,
    /** The stick's own key does nothing. */
    jinZhiShouDongGuanJi: undefined as boolean | undefined,
  });
  readonly autoOff = new AutoOff(this, () => this.link.command(() => this.publishCommand('{"method":"find"}')));
  readonly busy = new BusyOverlay(this, { singleTimeout: true, toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  readonly link = statusListLink(this, status => this.applyStatus(status));

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private applyStatus([activity, startsOnPower, notice, keyLock, autoOff, minutes]: unknown[]) {
    applyReport(this.state, {
      dangQianZhuangTai: numberOf(activity),
      shangDianZiDongKaiJi: numberOf(startsOnPower) === 1,
      weixinNotice: notice === 1,
      jinZhiShouDongGuanJi: numberOf(keyLock) === 1,
    });
    this.autoOff.applyReport(numberOf(autoOff) === 1 ? 1 : 0, numberOf(minutes) * 60);
    this.busy.hide();
  }

  private publishCommand(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  /** Asks before the computer is switched. */
  operate(method: PcAction, question: TextKey) {
    alert(t('SC1000318'), t(question), [
      { text: t('SC1000321') },
      { text: t('SC1000320'), onPress: () => this.setDevice(method, '') },
    ]);
  }

  setDevice(method: string, param: '' | '0' | '1') {
    this.busy.command(this.link, () => this.publishCommand(`{"method":"${method}","param":"${param}"}`));
  }

  setBoot(on: boolean) {
    setOptimistically(this, this.state, 'shangDianZiDongKaiJi', on, () => this.setDevice('boot', on ? '1' : '0'));
  }

  setKeyLock(on: boolean) {
    setOptimistically(this, this.state, 'jinZhiShouDongGuanJi', on, () => this.setDevice('manual', on ? '1' : '0'));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.showWithoutTimeout();
    const text = () => `{"method":"wechat","param":${on ? 1 : 0}, "time":${unixTimeText()}}`;
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.link.command(() => this.publishCommand(text())));
  }

  jiDianQiZiSuoUpdate() {
    const showOverlay = () => this.busy.showWithoutTimeout();
    this.autoOff.save(this.link, showOverlay, (mode, seconds) =>
      this.publishCommand(
        `{"method":"wself","time":${unixTimeText()},"param":["${mode}","${Math.trunc(seconds / 60)}"]}`,
      ),
    );
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { formatCommand: wifiUploadCommand, overlay: t('SC1000160') });
  }
}
