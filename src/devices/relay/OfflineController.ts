/** A relay controller that reports its whole state as one list, and can tell its owner of changes. */
import { Screen, observableState } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { applyReport, setOptimistically } from '../kit/link/setOptimistically';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { Schedules } from '../kit/schedules/Schedules';
import { wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { Inching } from '../kit/entry/Inching';
import { PowerOnSetting } from '../kit/entry/PowerOnSetting';
import { numberOf } from '../kit/readings/numberOf';
import { unixTimeText } from '../kit/link/commandTexts';
import type { DeviceParams } from '../record';
import { requestInchingSetting, parsePwmReport, sendDuty, sendPwmSwitch, toggleRelay } from './relay';
import { statusListLink } from './statusListLink';

/** An older firmware's list ends before it. */
const isLampOn = (lamp: unknown) => (Number.isNaN(numberOf(lamp)) ? undefined : numberOf(lamp) === 0);

export class OfflineController extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  /** A switch is nothing until the device has told. */
  readonly state = observableState({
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
  readonly busy = new BusyOverlay(this, { singleTimeout: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly schedules = new Schedules(this, this.device);
  readonly inching = new Inching(this, () => requestInchingSetting(this));
  readonly powerOn = new PowerOnSetting(this, status => this.upShangDianStatus(status));
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));

  readonly link = statusListLink(this, status => this.applyStatus(status), {
    [`returnpwmduty${this.mac}`]: report => {
      applyReport(this.state, parsePwmReport(report));
      this.busy.hide();
    },
  });

  protected override onOpen() {
    this.link.open();
    this.binding.open();
    this.schedules.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private applyStatus(status: unknown[]) {
    const [relay, powerOn, notice, inching, holdTime, , , lamp] = status;
    const switches = { kaiGuan: relay === 1, weixinNotice: notice === 1, zhiShiDeng: isLampOn(lamp) };
    applyReport(this.state, switches);
    this.powerOn.state.shangDianStatus = numberOf(powerOn);
    this.inching.applyReport(inching, holdTime);
    this.busy.hide();
  }

  private publishCommand(text: string) {
    this.link.publish(`ServerProducerToClient${this.mac}`, text);
  }

  kaiGuan() {
    toggleRelay(this);
  }

  setZhanKongBi(duty: number) {
    this.busy.commandThenShow(this.link, () => sendDuty(this, duty));
  }

  setZhanKongBiSwich(on: boolean) {
    this.busy.caoZuoZhongEnable();
    setOptimistically(this, this.state, 'zhanKongBiQiYong', on, () => this.link.command(() => sendPwmSwitch(this, on)));
  }

  setWeiXinNotice(on: boolean) {
    this.busy.caoZuoZhongEnable();
    const text = () => `{"method":"wechat","param":${on ? 1 : 0}, "time":"${unixTimeText()}"}`;
    setOptimistically(this, this.state, 'weixinNotice', on, () => this.link.command(() => this.publishCommand(text())));
  }

  setZhiShiDeng(lamp: 0 | 1) {
    const send = () => this.publishCommand(`{"method":"led",param: ${lamp}, "time":"${unixTimeText()}"}`);
    setOptimistically(this, this.state, 'zhiShiDeng', lamp === 0, () => this.busy.commandThenShow(this.link, send));
  }

  upShangDianStatus(status: number) {
    this.link.command(() => this.publishCommand(`{"method":"poweron","param":${status}, "time":${unixTimeText()}}`));
  }

  jiDianQiZiSuoUpdate() {
    const showOverlay = () => this.busy.caoZuoZhongEnable();
    this.inching.save(this.link, showOverlay, (mode, seconds) =>
      this.publishCommand(`{"method":"wself","time":"${unixTimeText()}","param":["${mode}","${seconds}"]}`),
    );
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device, { formatCommand: wifiUploadCommand, overlay: t('SC1000160') });
  }
}
