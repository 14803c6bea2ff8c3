/** The page of an electric heating pad. Commands go over the broker; the LAN only brings its status. */
import { action } from 'mobx';

import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { emit } from '../../shell/events';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { asOptionalText } from '../../shell/backEnd/records';
import { deviceOf } from '../kit/binding/deviceOf';
import { isUpToDate, wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { commandText } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { BrokerAndLanLink } from '../kit/link/BrokerAndLanLink';
import { toggleOptimistically, applyReport } from '../kit/link/setOptimistically';
import type { DeviceParams } from '../record';
import { type PadStatus, parseStatus } from './status';

/** By their method: what shows whether each is on. */
const buttonStatusFields = {
  switch: 'isOn',
  sleep: 'sleeps',
  lock: 'isLocked',
  t_on: 'starts',
  t_off: 'stops',
} satisfies Record<string, keyof PadStatus>;
export type PadButton = keyof typeof buttonStatusFields;

export class HeatingPad extends Screen<DeviceParams> {
  readonly state = observableState({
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
  readonly busy = new BusyOverlay(this);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  private readonly mac = this.device.macAddress;
  /** The last status as it came, for the zones' page. */
  private data: readonly unknown[] = [];

  private readonly link = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'heatingPad',
    onLanReport: report => this.onReport(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => !this.state.status,
    // Also one that can't be read is an answer.
    onMessage: ({ destinationName }) => destinationName === `PROWT${this.mac}` && this.busy.hide(),
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = asOptionalText(version) ?? this.state.guJianVersion;
      },
      [`PROWT${this.mac}`]: report => this.onReport(report),
      [`ClientProducerToServer${this.mac}`]: ({ param }) => param !== undefined && this.upgrade.applyResult(param),
    },
  });

  get hasUpgrade(): boolean {
    const { zaiXian, guJianVersion } = this.state;
    return Boolean(zaiXian || guJianVersion) && !isUpToDate(guJianVersion, this.device.guJianBanBen);
  }

  protected override onOpen() {
    this.link.open();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  private connectQjMqtt() {
    const { link, mac } = this;
    for (const topicPrefix of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      link.subscribe(topicPrefix + mac, 0);
    link.publish(`APPWT${mac}`, `{"method":"find","param":"", "time":${DateUtils.getTimeStamp()}}`);
    link.publish(`findport${mac}`, link.lan.findText());
  }

  private readonly onReport = action(({ param }: Report) => {
    if (!Array.isArray(param)) return;
    this.data = param;
    const status = parseStatus(param);
    applyReport((this.state.status ??= observableState(status)), status);
    if (!this.state.tempSliding) this.state.temp = status.setPoint;
  });

  private commonSingleMessage(method: string, value: number) {
    this.busy.commandThenShow(this.link, () => this.link.publish(`APPWT${this.mac}`, commandText(method, value)));
  }

  isOn(button: PadButton): boolean {
    return this.state.status?.[buttonStatusFields[button]] === true;
  }

  toggleButton(button: PadButton): void {
    const { status, countdown } = this.state;
    const onValue = button === 't_on' || button === 't_off' ? countdown : 1;
    if (status)
      toggleOptimistically(this, status, buttonStatusFields[button], newValue =>
        this.commonSingleMessage(button, newValue && onValue),
      );
  }

  dragTemperature(temp: number): void {
    if (this.state.status) Object.assign(this.state, { temp, tempSliding: true });
  }

  /** The finger was taken away: the temperature is the reported one. */
  cancelDrag(): void {
    Object.assign(this.state, { temp: this.state.status?.setPoint ?? NaN, tempSliding: false });
  }

  setTemperature(temp: number): void {
    if (!this.state.status) return;
    Object.assign(this.state, { temp, tempSliding: false });
    this.commonSingleMessage('s_temp', temp);
  }

  /** Without a question and without a cover. */
  guJianShengJi(): void {
    this.upgrade.request(this.link, this.device, { formatCommand: wifiUploadCommand });
  }

  openZones(): void {
    const params = { ...this.params, data: this.data, title: t('DIANRETAN实时温度') };
    this.navigation.navigate('SheBeiCaoZuoIndexDianReTanBedScreen', params);
  }
}
