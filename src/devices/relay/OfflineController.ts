/** A relay controller that reports its whole state as one list, and can tell its owner of changes. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { Busy } from '../kit/line/Busy';
import { takeIn, turn } from '../kit/line/turn';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadText } from '../kit/firmware/firmware';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Inching } from '../kit/entry/Inching';
import { PowerOn } from '../kit/entry/PowerOn';
import { numberOf } from '../kit/readings/numberOf';
import { secMs } from '../kit/line/texts';
import type { DeviceParams } from '../record';
import { askInching, pwmOf, sendDuty, sendPwmSwitch, toggle } from './relay';
import { statusListLink } from './statusList';

/** An older firmware's list ends before it. */
const lampOf = (lamp: unknown) => (Number.isNaN(numberOf(lamp)) ? undefined : numberOf(lamp) === 0);

export class OfflineController extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** A switch is nothing until the device has told. */
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    kaiGuan: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Tells the owner by WeChat or e-mail. */
    weixinNotice: undefined as boolean | undefined,
    /** The indicator lamp is on. */
    zhiShiDeng: undefined as boolean | undefined,
    /** The PWM output is on. */
    zhanKongBiQiYong: undefined as boolean | undefined,
    /** Its duty in percent. */
    duty: 0,
  });
  readonly busy = new Busy(this, { oneTimer: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this, () => askInching(this));
  readonly powerOn = new PowerOn(this, status => this.upShangDianStatus(status));
  readonly upgrade = new Upgrade(this, moduleOf(this));

  readonly link = statusListLink(this, status => this.reported(status), {
    [`returnpwmduty${this.mac}`]: report => {
      takeIn(this.state, pwmOf(report));
      this.busy.answered();
    },
  });

  protected override open() {
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  private reported(status: unknown[]) {
    const [relay, powerOn, notice, inching, holdTime, , , lamp] = status;
    const switches = { kaiGuan: relay === 1, weixinNotice: notice === 1, zhiShiDeng: lampOf(lamp) };
    takeIn(this.state, switches);
    this.powerOn.state.shangDianStatus = numberOf(powerOn);
    this.inching.reported(inching, holdTime);
    this.busy.answered();
  }

  private tell(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  kaiGuan() {
    toggle(this);
  }

  setZhanKongBi(duty: number) {
    this.busy.commandThenCover(this.link, () => sendDuty(this, duty));
  }

  setZhanKongBiSwich(on: boolean) {
    this.busy.caoZuoZhongEnable();
    turn(this, this.state, 'zhanKongBiQiYong', on, () => this.link.command(() => sendPwmSwitch(this, on)));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.caoZuoZhongEnable();
    const text = () => `{"method":"wechat","param":${on ? 1 : 0}, "time":"${secMs()}"}`;
    turn(this, this.state, 'weixinNotice', on, () => this.link.command(() => this.tell(text())));
  }

  setZhiShiDeng(lamp: 0 | 1) {
    const send = () => this.tell(`{"method":"led",param: ${lamp}, "time":"${secMs()}"}`);
    turn(this, this.state, 'zhiShiDeng', lamp === 0, () => this.busy.commandThenCover(this.link, send));
  }

  upShangDianStatus(status: number) {
    this.link.command(() => this.tell(`{"method":"poweron","param":${status}, "time":${secMs()}}`));
  }

  jiDianQiZiSuoUpdate() {
    const cover = () => this.busy.caoZuoZhongEnable();
    this.inching.save(this.link, cover, (mode, seconds) =>
      this.tell(`{"method":"wself","time":"${secMs()}","param":["${mode}","${seconds}"]}`),
    );
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { text: wifiUploadText, cover: t('SC1000160') });
  }
}
