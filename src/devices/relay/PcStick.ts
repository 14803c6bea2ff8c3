/** The stick that powers a computer on and off, and tells what the computer is doing. */
import { Screen, watched } from '../../navigation/Screen';
import { alert } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { Busy } from '../kit/line/Busy';
import { takeIn, turn } from '../kit/line/turn';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadText } from '../kit/firmware/firmware';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { numberOf } from '../kit/readings/numberOf';
import { secMs } from '../kit/line/texts';
import { Inching } from '../kit/entry/Inching';
import { within } from '../kit/entry/typed';
import type { DeviceParams } from '../record';
import { statusListLink } from './statusList';

export type PcAction = 'poweron' | 'softoff' | 'forceoff' | 'restart';

/** The time after which the computer is switched off: in minutes alone, and nothing confirms a save. */
class AutoOff extends Inching {
  override setFen(text: string) {
    this.form.change({ baoChiShiJianFen: within(text, '1', '9999') });
  }

  protected override isSaved() {}
}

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
  });
  readonly autoOff = new AutoOff(this, () => this.link.command(() => this.tell('{"method":"find"}')));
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
    takeIn(this.state, {
      dangQianZhuangTai: numberOf(doing),
      shangDianZiDongKaiJi: numberOf(boot) === 1,
      weixinNotice: notice === 1,
      jinZhiShouDongGuanJi: numberOf(keyLock) === 1,
    });
    this.autoOff.reported(numberOf(autoOff) === 1 ? 1 : 0, numberOf(minutes) * 60);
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
    this.busy.command(this.link, () => this.tell(`{"method":"${method}","param":"${param}"}`));
  }

  setBoot(on: boolean) {
    turn(this, this.state, 'shangDianZiDongKaiJi', on, () => this.setDevice('boot', on ? '1' : '0'));
  }

  setKeyLock(on: boolean) {
    turn(this, this.state, 'jinZhiShouDongGuanJi', on, () => this.setDevice('manual', on ? '1' : '0'));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.hold();
    const text = () => `{"method":"wechat","param":${on ? 1 : 0}, "time":${secMs()}}`;
    turn(this, this.state, 'weixinNotice', on, () => this.link.command(() => this.tell(text())));
  }

  jiDianQiZiSuoUpdate() {
    const cover = () => this.busy.hold();
    this.autoOff.save(this.link, cover, (mode, seconds) =>
      this.tell(`{"method":"wself","time":${secMs()},"param":["${mode}","${Math.trunc(seconds / 60)}"]}`),
    );
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { text: wifiUploadText, cover: t('SC1000160') });
  }
}
