/** The main screen of a time clock: its time zone, display and backlight. `AlarmList` shows its alarms. */
import { reaction } from 'mobx';

import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { reloadDeviceList } from '../../shell/events';
import { t } from '../../shell/i18n';
import { showOptimistically } from '../../shell/links/optimisticUpdates';
import type { Report } from '../../shell/links/report';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { isAtLeastVersion } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { formatCommand } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { BrokerLink } from '../kit/link/BrokerLink';
import { equalsCode, parseShortText } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { AutoBacklight } from './AutoBacklight';
import { parseSettings } from './settings';

export interface TimeClockParams extends DeviceParams {
  /** Whether the clock can show the driving restrictions of a city. */
  isNewVersion: boolean;
}

export class TimeClock extends Screen<TimeClockParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** Whether the clock is online. `undefined` until it is known. */
    zaiXian: undefined as boolean | undefined,
    /** Whether the screen is waiting for the clock's settings. It doesn't wait if the clock is offline. */
    jiaZaiZhong: true,
    /** The firmware version. Empty until the clock reports it. */
    guJianVersion: '',
    /** The settings that the clock has reported. */
    caoZuoResult: parseSettings({}),
    /** The backlight level that the slider shows. `NaN` until the clock reports it. */
    BL: NaN,
    /** Whether the list of cities is open. */
    cityModalShow: false,
    /** Whether the list of time zones is open. */
    shiquModalShow: false,
  });
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly autoBacklight = new AutoBacklight(this, record => this.sendSetting('A-BL', `[${record.join(',')}]`));

  private hasReportedSettings = false;
  private readonly link: BrokerLink = new BrokerLink(this, {
    refreshOn: ['refSheBeiZaiXian'],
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
        this.state.guJianVersion = parseShortText(version) ?? this.state.guJianVersion;
      },
      [`returnversion${this.mac}`]: ({ version }) => {
        if (!this.state.guJianVersion) this.state.guJianVersion = parseShortText(version) ?? '';
      },
      [`returnupdate${this.mac}`]: ({ update }) => {
        if (update !== undefined) this.upgrade.applyResultCode(update);
      },
      [`TimeReturn${this.mac}`]: report => this.onSettingsReport(report),
      [`ReturnAlarm${this.mac}`]: ({ method, status }) => {
        if (method === 'close' && equalsCode(status, 1)) this.toast(t('SHOUSHI操作成功'));
        this.busy.hide();
      },
    },
  });

  protected override onOpen() {
    this.binding.enableDeleteButton();
    this.link.open();
    this.binding.loadShareCount();
    // When the overlay disappears, show the reported backlight level, in case the clock hasn't confirmed the new one.
    const onOverlayChange = (isShown: boolean) => {
      if (!isShown) this.showReportedBacklight();
    };
    this.addCleanup(reaction(() => this.busy.state.kaiGuanZheZhao, onOverlayChange));
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** Whether the firmware supports the choice of a time zone and the automatic backlight. */
  get hasRecentFirmware(): boolean {
    return isAtLeastVersion(this.state.guJianVersion, 'V1.1.4');
  }

  private onSettingsReport(report: Report) {
    this.hasReportedSettings = true;
    const caoZuoResult = parseSettings(report);
    Object.assign(this.state, { caoZuoResult, jiaZaiZhong: false });
    this.autoBacklight.ABL.applyReport(caoZuoResult.ABL);
    this.showReportedBacklight();
    this.busy.hide();
  }

  private showReportedBacklight() {
    const { BL } = this.state.caoZuoResult;
    if (Number.isFinite(BL)) this.state.BL = BL;
  }

  /** Shows the overlay until the clock replies. `send` must send the command. */
  private runCommand(send: () => void) {
    this.busy.showThenSend(this.link, send);
  }

  private publishCommand(method: string, param: string | number) {
    this.link.publish(`TimeSet${this.mac}`, formatCommand(method, param));
  }

  private sendSetting(method: string, param: string) {
    this.runCommand(() => this.publishCommand(method, param));
  }

  /** Sends a setting, and shows the overlay until the clock replies. */
  timeSet(method: 'UTC' | 'Format' | 'SLEEP' | 'BL', value: number) {
    this.sendSetting(method, `"${value}"`);
  }

  setHourFormat(hours: number) {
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

  /** Selects a city. Unlike the other settings, the screen shows the new city before the clock confirms it. */
  onPickerSelect(LIMIT: number) {
    this.runCommand(() => {
      const caoZuoResult = { ...this.state.caoZuoResult, LIMIT };
      this.state.cityModalShow = false;
      showOptimistically(this.state, { caoZuoResult }, () => this.publishCommand('LIMIT', LIMIT));
    });
  }

  /** Silences an alarm that is ringing. */
  closeAlarm() {
    this.runCommand(() => this.link.publish(`Alarm${this.mac}`, '{"method":"close","param":""}'));
  }

  /** Starts a firmware upgrade. */
  guJianShengJi() {
    this.upgrade.requestWifiUpgrade(this.link, this.device);
  }

  openAlarms() {
    const { businessId, macAddress } = this.device;
    this.navigation.navigate('SheBeiCaoZuoShouShiNaoZhongScreen', { businessId, macAddress });
  }
}
