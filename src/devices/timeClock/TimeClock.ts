/** A desk clock with its time zone, display and backlight. Its alarms have pages of their own. */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { showOptimistically } from '../../shell/links/optimistic';
import type { Report } from '../../shell/links/report';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { DeviceLink } from '../kit/link/DeviceLink';
import { isCode, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { AutoBacklight } from './AutoBacklight';
import { parseSettings } from './settings';

export interface TimeClockParams extends DeviceParams {
  /** The clock can tell of a city's driving bans. */
  isNewVersion: boolean;
}

export class TimeClock extends Screen<TimeClockParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    zaiXian: undefined as boolean | undefined,
    /** Until the clock tells its settings, or is known to be offline. */
    jiaZaiZhong: true,
    guJianVersion: '',
    caoZuoResult: parseSettings({}),
    /** The backlight's level as the slider shows it. */
    BL: NaN,
    cityModalShow: false,
    shiquModalShow: false,
  });
  readonly busy = new BusyOverlay(this, { toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly autoBacklight = new AutoBacklight(record => this.sendSetting('A-BL', `[${record.join(',')}]`));

  /** The clock has told its settings. */
  private hasReportedSettings = false;
  private readonly link: DeviceLink = new DeviceLink(this, {
    reconnectOn: ['refSheBeiZaiXian'],
    needsData: () => !this.hasReportedSettings,
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      for (const topicPrefix of ['returnversion', 'returnupdate', 'TimeReturn']) link.subscribe(topicPrefix + mac, 1);
      link.publish(`TimeSet${mac}`, `{method: "find",time:${DateUtils.getTimeStamp()}}`);
      link.subscribe(`ReturnAlarm${mac}`, 1);
    },
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        if (!isOnLine) this.state.jiaZaiZhong = false;
        this.state.guJianVersion = textOf(version) ?? this.state.guJianVersion;
      },
      [`returnversion${this.mac}`]: ({ version }) => (this.state.guJianVersion ||= textOf(version) ?? ''),
      [`returnupdate${this.mac}`]: ({ update }) => update !== undefined && this.upgrade.applyResult(update),
      [`TimeReturn${this.mac}`]: report => this.onReport(report),
      [`ReturnAlarm${this.mac}`]: ({ method, status }) => {
        if (method === 'close' && isCode(status, 1)) this.toast(t('SHOUSHI操作成功'));
        this.busy.hide();
      },
    },
  });

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.open();
    // A level that the clock has not confirmed goes with the cover.
    const isOverlayShown = () => this.busy.state.kaiGuanZheZhao;
    this.addCleanup(reaction(isOverlayShown, isShown => isShown || this.showReportedLevel()));
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  /** The list of time zones and the automatic backlight came with this firmware. */
  get hasRecentFirmware(): boolean {
    return this.state.guJianVersion >= 'V1.1.4';
  }

  private onReport(report: Report) {
    this.hasReportedSettings = true;
    const caoZuoResult = parseSettings(report);
    Object.assign(this.state, { caoZuoResult, jiaZaiZhong: false });
    this.autoBacklight.ABL.applyReport(caoZuoResult.ABL);
    this.showReportedLevel();
    this.busy.hide();
  }

  private showReportedLevel() {
    const { BL } = this.state.caoZuoResult;
    if (Number.isFinite(BL)) this.state.BL = BL;
  }

  private command(action: () => void) {
    this.busy.command(this.link, action);
  }

  private publishCommand(method: string, param: string | number) {
    this.link.publish(`TimeSet${this.mac}`, commandText(method, param));
  }

  private sendSetting(method: string, param: string) {
    this.command(() => this.publishCommand(method, param));
  }

  timeSet(method: 'UTC' | 'Format' | 'SLEEP' | 'BL', value: number) {
    this.sendSetting(method, `"${value}"`);
  }

  setFormat(hours: number) {
    if (!this.state.zaiXian) return this.toast(t('SC1000169'));
    this.timeSet('Format', hours);
  }

  setTimezone(offset: number) {
    this.timeSet('UTC', offset);
    this.state.shiquModalShow = false;
  }

  syncTimezone() {
    this.timeSet('UTC', DateUtils.getTimezone());
  }

  /** The city alone shows before the clock has answered. */
  onPickerSelect(LIMIT: number) {
    this.command(() => {
      const caoZuoResult = { ...this.state.caoZuoResult, LIMIT };
      this.state.cityModalShow = false;
      showOptimistically(this.state, { caoZuoResult }, () => this.publishCommand('LIMIT', LIMIT));
    });
  }

  /** Silences an alarm that is ringing. */
  closeAlarm() {
    this.command(() => this.link.publish(`Alarm${this.mac}`, '{"method":"close","param":""}'));
  }

  guJianShengJi() {
    this.upgrade.request(this.link, this.device);
  }

  openAlarms() {
    const { businessId, macAddress } = this.device;
    this.navigation.navigate('SheBeiCaoZuoShouShiNaoZhongScreen', { businessId, macAddress });
  }
}
