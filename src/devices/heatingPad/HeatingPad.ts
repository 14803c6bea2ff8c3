/** The page of an electric heating pad. Commands go over the broker; the LAN only brings its status. */
import { action } from 'mobx';

import { Screen, watched } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { maybeText } from '../../shell/backEnd/records';
import { deviceOf } from '../kit/binding/deviceOf';
import { isUpToDate, wifiUploadText } from '../kit/firmware/firmware';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/line/texts';
import { Busy } from '../kit/line/Busy';
import { TwoWayLink } from '../kit/line/TwoWayLink';
import { flip, takeIn } from '../kit/line/turn';
import type { DeviceParams } from '../record';
import { type PadStatus, statusOf } from './status';

/** By their method: what shows whether each is on. */
const buttons = {
  switch: 'isOn',
  sleep: 'sleeps',
  lock: 'isLocked',
  t_on: 'starts',
  t_off: 'stops',
} satisfies Record<string, keyof PadStatus>;
export type PadButton = keyof typeof buttons;

export class HeatingPad extends Screen<DeviceParams> {
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    guJianVersion: '',
    /** Nothing until the device has told. */
    status: undefined as PadStatus | undefined,
    /** The set temperature at the slider. While a finger holds that, reports leave it alone. */
    temp: NaN,
    tempSliding: false,
    /** Hours until a timed start or stop. */
    countdown: 1,
  });
  readonly device = deviceOf(this);
  readonly busy = new Busy(this);
  readonly upgrade = new Upgrade(this, moduleOf(this));
  private readonly mac = this.device.macAddress;
  /** The last status as it came, for the zones' page. */
  private data: readonly unknown[] = [];

  private readonly link = new TwoWayLink(this, {
    macAddress: this.mac,
    lan: 'heatingPad',
    overLan: report => this.reported(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    lacks: () => !this.state.status,
    // Also one that can't be read is an answer.
    heard: ({ destinationName }) => destinationName === `PROWT${this.mac}` && this.busy.answered(),
    reports: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = maybeText(version) ?? this.state.guJianVersion;
      },
      [`PROWT${this.mac}`]: report => this.reported(report),
      [`ClientProducerToServer${this.mac}`]: ({ param }) => param !== undefined && this.upgrade.result(param),
    },
  });

  get hasUpgrade(): boolean {
    const { zaiXian, guJianVersion } = this.state;
    return Boolean(zaiXian || guJianVersion) && !isUpToDate(guJianVersion, this.device.guJianBanBen);
  }

  protected override open() {
    this.link.open();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  private connectQjMqtt() {
    const { link, mac } = this;
    for (const verb of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      link.subscribe(verb + mac, 0);
    link.publish(`APPWT${mac}`, `{"method":"find","param":"", "time":${DateUtils.getTimeStamp()}}`);
    link.publish(`findport${mac}`, link.lan.findText());
  }

  private readonly reported = action(({ param }: Report) => {
    if (!Array.isArray(param)) return;
    this.data = param;
    const status = statusOf(param);
    takeIn((this.state.status ??= watched(status)), status);
    if (!this.state.tempSliding) this.state.temp = status.setPoint;
  });

  private commonSingleMessage(method: string, value: number) {
    this.busy.commandThenCover(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, value)));
  }

  isOn(button: PadButton): boolean {
    return this.state.status?.[buttons[button]] === true;
  }

  press(button: PadButton): void {
    const { status, countdown } = this.state;
    const on = button === 't_on' || button === 't_off' ? countdown : 1;
    if (status) flip(this, status, buttons[button], to => this.commonSingleMessage(button, to && on));
  }

  slide(temp: number): void {
    if (this.state.status) Object.assign(this.state, { temp, tempSliding: true });
  }

  /** The finger was taken away: the temperature is the reported one. */
  letGo(): void {
    Object.assign(this.state, { temp: this.state.status?.setPoint ?? NaN, tempSliding: false });
  }

  release(temp: number): void {
    if (!this.state.status) return;
    Object.assign(this.state, { temp, tempSliding: false });
    this.commonSingleMessage('s_temp', temp);
  }

  /** Without a question and without a cover. */
  guJianShengJi(): void {
    this.upgrade.request(this.link, this.device, { text: wifiUploadText });
  }

  openZones(): void {
    const params = { ...this.params, data: this.data, title: t('DIANRETAN实时温度') };
    this.place.navigate('SheBeiCaoZuoIndexDianReTanBedScreen', params);
  }
}
