/** The stick that powers a computer on and off, and tells what the computer is doing. */
import { Screen, watched } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import { deviceOf } from '../kit/binding/deviceOf';
import { Busy } from '../kit/line/Busy';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadText } from '../kit/firmware/firmware';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { numberOf } from '../kit/readings/numberOf';
import { secMs } from '../kit/line/secMs';
import { Draft } from '../kit/entry/Draft';
import { within } from '../kit/entry/typed';
import type { DeviceParams } from '../record';
import { statusListLink } from './statusList';

export type PcAction = 'poweron' | 'softoff' | 'forceoff' | 'restart';

export class PcStick extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** A switch is nothing until the stick has told. */
  readonly state = watched({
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
    isShowZiSuo: false,
  });
  readonly autoOff = new Draft({
    /** Whether the computer is switched off after a while; nothing until the device has told. */
    jiDianQiZiSuoZhuangTai: undefined as boolean | undefined,
    /** After how many minutes, as typed. */
    baoChiShiJianFen: '',
  });
  readonly busy = new Busy(this, { oneTimer: true, toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly upgrade = new Upgrade(this, moduleOf(this));

  readonly link = statusListLink(this, status => this.reported(status));

  protected override open() {
    this.binding.offerRemoval();
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  private reported([doing, boot, notice, keyLock, autoOff, minutes]: unknown[]) {
    Object.assign(this.state, {
      dangQianZhuangTai: numberOf(doing),
      shangDianZiDongKaiJi: numberOf(boot) === 1,
      weixinNotice: notice === 1,
      jinZhiShouDongGuanJi: numberOf(keyLock) === 1,
    });
    this.autoOff.reported({
      jiDianQiZiSuoZhuangTai: numberOf(autoOff) === 1,
      baoChiShiJianFen: Number.isNaN(numberOf(minutes)) ? '' : String(numberOf(minutes)),
    });
    this.busy.answered();
  }

  private tell(text: string) {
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
    this.busy.caoZuoZhongEnable();
    this.link.command(
      () => this.tell(`{"method":"${method}","param":"${param}"}`),
      () => this.setDevice(method, param),
    );
  }

  setBoot(on: boolean) {
    showEarly(this.state, { shangDianZiDongKaiJi: on }, () => this.setDevice('boot', on ? '1' : '0'));
  }

  setKeyLock(on: boolean) {
    showEarly(this.state, { jinZhiShouDongGuanJi: on }, () => this.setDevice('manual', on ? '1' : '0'));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.hold();
    const text = () => `{"method":"wechat","param":${on ? 1 : 0}, "time":${secMs()}}`;
    showEarly(this.state, { weixinNotice: on }, () => this.link.command(() => this.tell(text())));
  }

  openAutoOff() {
    this.state.isShowZiSuo = true;
    this.link.command(() => this.tell('{"method":"find"}'));
  }

  closeAutoOff() {
    this.state.isShowZiSuo = false;
    this.autoOff.drop();
  }

  setMinutes(text: string) {
    this.autoOff.change({ baoChiShiJianFen: within(text, '1', '9999') });
  }

  /** Without minutes it is refused, also when it was only switched off. */
  jiDianQiZiSuoUpdate() {
    const { jiDianQiZiSuoZhuangTai, baoChiShiJianFen } = this.autoOff.shown;
    const minutes = Math.trunc(numberOf(baoChiShiJianFen) || 0);
    if (!minutes) {
      this.closeAutoOff();
      return this.toast(t('SC1000205'));
    }
    this.link.command(() => {
      this.closeAutoOff();
      this.busy.hold();
      const mode = jiDianQiZiSuoZhuangTai ? 1 : 0;
      this.tell(`{"method":"wself","time":${secMs()},"param":["${mode}","${minutes}"]}`);
    });
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { text: wifiUploadText, cover: t('SC1000160') });
  }
}
