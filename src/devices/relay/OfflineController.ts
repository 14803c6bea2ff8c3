/** A relay controller that reports its whole state as one list, and can tell its owner of changes. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { Busy } from '../kit/Busy';
import { DeviceBinding, Schedules } from '../kit/deviceRest';
import { DeviceLink } from '../kit/DeviceLink';
import { UpgradeWait } from '../kit/firmware';
import { Inching } from '../kit/Inching';
import { PowerOn } from '../kit/PowerOn';
import { numberOf, secMs } from '../kit/wire';
import type { DeviceParams } from '../record';
import { pwmOf } from './pwm';

export class OfflineController extends Screen<DeviceParams> {
  readonly device = this.params.shebeiValue!;
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: false,
    kaiGuan: false,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Tells the owner by WeChat or e-mail. */
    weixinNotice: false,
    /** The indicator lamp: 0 is on; no number until the device has told. */
    zhiShiDeng: NaN,
    /** The PWM output is on. */
    zhanKongBiQiYong: false,
    /** Its duty in percent. */
    duty: 0,
  });
  readonly busy = new Busy(this, { oneTimer: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this);
  readonly powerOn = new PowerOn(this, () => this.upShangDianStatus());
  readonly upgrade = new UpgradeWait(this);

  readonly link = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian', 'mqttChongLian'],
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      link.publish(`ServerProducerToClient${mac}`, `{"method": "find", "time": ${secMs()}}`, 0);
      link.subscribe(`ClientProducerToServer${mac}`, 0);
      link.subscribe(`returnversion${mac}`, 1);
      link.subscribe(`returnupdate${mac}`, 1);
      link.subscribe(`returnpwmduty${mac}`, 1);
      link.publish(`readpwmduty${mac}`, `{method: "readpwmduty", mac: "${mac}", commandContent: ""}`);
    },
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version = '' }) =>
        Object.assign(this.state, { zaiXian: Boolean(isOnLine), guJianVersion: version }),
      [`ClientProducerToServer${this.mac}`]: ({ method, param }) => {
        if (method === 'upload') this.upgrade.result(param);
        else if (method === undefined && Array.isArray(param)) this.reported(param);
      },
      [`returnupdate${this.mac}`]: ({ update }) => this.upgrade.result(update),
      [`returnpwmduty${this.mac}`]: report => {
        Object.assign(this.state, pwmOf(report));
        this.busy.answered();
      },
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
    Object.assign(this.state, { kaiGuan: relay === 1, weixinNotice: notice === 1, zhiShiDeng: numberOf(lamp) });
    this.powerOn.state.shangDianStatus = numberOf(powerOn);
    this.inching.reported(inching, holdTime);
    this.busy.answered();
  }

  private tell(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  /** Only the relay's own report turns the picture. */
  kaiGuan() {
    this.link.command(() => {
      this.tell(`{"method":"operate","MAC":"${this.mac}","switch":"${this.state.kaiGuan ? 'close' : 'open'}"}`);
      this.busy.caoZuoZhongEnable();
    });
  }

  setZhanKongBi(duty: number) {
    this.link.command(() => {
      this.busy.caoZuoZhongEnable();
      this.link.publish(`setpwmduty${this.mac}`, `{method: "setpwmduty",duty: ${duty}, mac: "${this.mac}"}`);
    });
  }

  setZhanKongBiSwich(on: boolean) {
    this.busy.caoZuoZhongEnable();
    this.link.command(() =>
      this.link.publish(
        `setpwmswitch${this.mac}`,
        `{method: "setpwmswitch",switch: ${on ? 1 : 0}, mac: "${this.mac}"}`,
      ),
    );
  }

  /** This switch alone moves at once. */
  setWeiXinNotice(on: boolean) {
    this.busy.caoZuoZhongEnable();
    this.state.weixinNotice = on;
    this.link.command(() => this.tell(`{"method":"wechat","param":${on ? 1 : 0}, "time":"${secMs()}"}`));
  }

  setZhiShiDeng(lamp: 0 | 1) {
    this.link.command(() => {
      this.busy.caoZuoZhongEnable();
      this.tell(`{"method":"led",param: ${lamp}, "time":"${secMs()}"}`);
    });
  }

  upShangDianStatus() {
    this.link.command(() =>
      this.tell(`{"method":"poweron","param":${this.powerOn.state.shangDianUpdateStatus}, "time":${secMs()}}`),
    );
  }

  openInching() {
    this.inching.state.isShowZiSuo = true;
    this.getJiDianQiZiSuo();
  }

  getJiDianQiZiSuo() {
    this.link.command(() =>
      this.link.publish(`setselflock${this.mac}`, `{"method":"get","MAC":"${this.mac}","param":""}`),
    );
  }

  jiDianQiZiSuoUpdate(seconds: number) {
    if (!this.inching.accepts(seconds)) return;
    this.link.command(() => {
      this.busy.caoZuoZhongEnable();
      this.inching.saved();
      this.tell(`{"method":"wself","time":"${secMs()}","param":["${this.inching.mode}","${seconds}"]}`);
    });
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, 'upload');
  }
}
