/** A desk clock with its time zone, display and backlight. Its alarms have pages of their own. */
import { reaction } from 'mobx';

import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import { showEarly } from '../../shell/links/early';
import type { Report } from '../../shell/links/report';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/line/texts';
import { Busy } from '../kit/line/Busy';
import { DeviceLink } from '../kit/line/DeviceLink';
import { is, textOf } from '../kit/readings/readings';
import type { DeviceParams } from '../record';
import { AutoBacklight } from './AutoBacklight';
import { readSettings } from './settings';

export interface TimeClockParams extends DeviceParams {
  /** The clock can tell of a city's driving bans. */
  isNewVersion: boolean;
}

export class TimeClock extends Screen<TimeClockParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    /** Until the clock tells its settings, or is known to be offline. */
    jiaZaiZhong: true,
    guJianVersion: '',
    caoZuoResult: readSettings({}),
    /** The backlight's level as the slider shows it. */
    BL: NaN,
    cityModalShow: false,
    shiquModalShow: false,
  });
  readonly busy = new Busy(this, { toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, moduleOf(this));
  readonly autoBacklight = new AutoBacklight(record => this.set('A-BL', `[${record.join(',')}]`));

  /** The clock has told its settings. */
  private isTold = false;
  private readonly link: DeviceLink = new DeviceLink(this, {
    renewOn: ['refSheBeiZaiXian'],
    lacks: () => !this.isTold,
    connectQjMqtt: () => {
      const { link, mac } = this;
      link.publish(`findisonline${mac}`, `{method: "isOnline", mac: "${mac}", commandContent: ""}`);
      link.subscribe(`returnisonline${mac}`, 0);
      for (const verb of ['returnversion', 'returnupdate', 'TimeReturn']) link.subscribe(verb + mac, 1);
      link.publish(`TimeSet${mac}`, `{method: "find",time:${DateUtils.getTimeStamp()}}`);
      link.subscribe(`ReturnAlarm${mac}`, 1);
    },
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        if (!isOnLine) this.state.jiaZaiZhong = false;
        this.state.guJianVersion = textOf(version) ?? this.state.guJianVersion;
      },
      [`returnversion${this.mac}`]: ({ version }) => (this.state.guJianVersion ||= textOf(version) ?? ''),
      [`returnupdate${this.mac}`]: ({ update }) => update !== undefined && this.upgrade.result(update),
      [`TimeReturn${this.mac}`]: report => this.reported(report),
      [`ReturnAlarm${this.mac}`]: ({ method, status }) => {
        if (method === 'close' && is(status, 1)) this.toast(t('SHOUSHI操作成功'));
        this.busy.answered();
      },
    },
  });

  protected override open() {
    this.binding.offerRemoval();
    this.link.open();
    this.binding.open();
    // A level that the clock has not confirmed goes with the cover.
    const covered = () => this.busy.state.kaiGuanZheZhao;
    this.own(reaction(covered, up => up || this.showReportedLevel()));
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  /** The list of time zones and the automatic backlight came with this firmware. */
  get isRecent(): boolean {
    return this.state.guJianVersion >= 'V1.1.4';
  }

  private reported(report: Report) {
    this.isTold = true;
    const caoZuoResult = readSettings(report);
    Object.assign(this.state, { caoZuoResult, jiaZaiZhong: false });
    this.autoBacklight.ABL.reported(caoZuoResult.ABL);
    this.showReportedLevel();
    this.busy.answered();
  }

  private showReportedLevel() {
    const { BL } = this.state.caoZuoResult;
    if (Number.isFinite(BL)) this.state.BL = BL;
  }

  private command(act: () => void) {
    this.busy.command(this.link, act);
  }

  private tell(method: string, param: string | number) {
    this.link.publish(`TimeSet${this.mac}`, commandText(method, param));
  }

  private set(method: string, param: string) {
    this.command(() => this.tell(method, param));
  }

  timeSet(method: 'UTC' | 'Format' | 'SLEEP' | 'BL', value: number) {
    this.set(method, `"${value}"`);
  }

  setFormat(hours: number) {
    if (!this.state.zaiXian) return this.toast(t('SC1000169'));
    this.timeSet('Format', hours);
  }

  chooseZone(offset: number) {
    this.timeSet('UTC', offset);
    this.state.shiquModalShow = false;
  }

  syncZone() {
    this.timeSet('UTC', DateUtils.getTimezone());
  }

  /** The city alone shows before the clock has answered. */
  onPickerSelect(LIMIT: number) {
    this.command(() => {
      const caoZuoResult = { ...this.state.caoZuoResult, LIMIT };
      this.state.cityModalShow = false;
      showEarly(this.state, { caoZuoResult }, () => this.tell('LIMIT', LIMIT));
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
    this.place.navigate('SheBeiCaoZuoShouShiNaoZhongScreen', { businessId, macAddress });
  }
}
