/** The screen of an electric heating pad. Commands go over the broker. Reports arrive over the broker and the LAN. */
import { action } from 'mobx';

import { Screen, observableState } from '../../navigation/Screen';
import { DateUtils } from '../../shell/dates';
import { reloadDeviceList } from '../../shell/events';
import { t } from '../../shell/i18n';
import type { Report } from '../../shell/links/report';
import { asOptionalText } from '../../shell/backEnd/records';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { isUpToDate, wifiUploadCommand } from '../kit/firmware/firmware';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { formatCommand } from '../kit/link/commandTexts';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import { BrokerAndLanLink } from '../kit/link/BrokerAndLanLink';
import { toggleOptimistically, applyReport } from '../kit/link/setOptimistically';
import type { DeviceParams } from '../record';
import { type PadStatus, parseStatus } from './status';

/** The key is the method of the button's command. The value is the status field that shows whether the button is on. */
const buttonStatusFields = {
  switch: 'isOn',
  sleep: 'isSleepModeOn',
  lock: 'isLocked',
  t_on: 'hasStartTimer',
  t_off: 'hasStopTimer',
} satisfies Record<string, keyof PadStatus>;
export type PadButton = keyof typeof buttonStatusFields;

export class HeatingPad extends Screen<DeviceParams> {
  readonly state = observableState({
    /** Whether the pad is online. `undefined` until the broker reports it. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /** `undefined` until the pad reports it, and again while the pad is offline. */
    status: undefined as PadStatus | undefined,
    /** The set point that the slider shows. Reports don't change it while the user drags the slider. */
    temp: NaN,
    /** Whether the user is dragging the slider for the set point. */
    tempSliding: false,
    /** The hours on the slider for the timers. When the user sets a timer, the pad starts or stops after this time. */
    countdown: 1,
  });
  readonly device = deviceFromParams(this);
  readonly busy = new BusyOverlay(this);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  private readonly mac = this.device.macAddress;
  /** The last reported status array, for the screen with the zone temperatures. */
  private lastStatusArray: readonly unknown[] = [];

  private readonly link = new BrokerAndLanLink(this, {
    macAddress: this.mac,
    lan: 'heatingPad',
    onLanReport: report => this.onReport(report),
    connectQjMqtt: () => this.connectQjMqtt(),
    needsData: () => !this.state.status,
    // Every message on this topic counts as a reply, even if it can't be parsed.
    onMessage: ({ destinationName }) => {
      if (destinationName === `PROWT${this.mac}`) this.busy.hide();
    },
    reportHandlers: {
      [`returnisonline${this.mac}`]: ({ isOnLine, version }) => {
        this.state.zaiXian = Boolean(isOnLine);
        this.state.guJianVersion = asOptionalText(version) ?? this.state.guJianVersion;
        if (isOnLine) return;
        this.state.status = undefined;
        this.cancelTemperatureDrag();
      },
      [`PROWT${this.mac}`]: report => {
        this.onReport(report);
        this.busy.hide();
      },
      [`ClientProducerToServer${this.mac}`]: ({ param }) => {
        if (param !== undefined) this.upgrade.applyResultCode(param);
      },
    },
  });

  get hasUpgrade(): boolean {
    const { zaiXian, guJianVersion } = this.state;
    const hasReported = Boolean(zaiXian || guJianVersion);
    return hasReported && !isUpToDate(guJianVersion, this.device.guJianBanBen);
  }

  protected override onOpen() {
    this.link.open();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  /** Subscribes to the pad's topics and sends the first queries. */
  private connectQjMqtt() {
    const { link, mac } = this;
    for (const topicPrefix of ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'])
      link.subscribe(topicPrefix + mac, 0);
    link.publish(`APPWT${mac}`, `{"method":"find","param":"", "time":${DateUtils.getTimeStamp()}}`);
    link.publish(`findport${mac}`, link.lan.formatFindPortQuery());
  }

  private readonly onReport = action(({ param }: Report) => {
    if (!Array.isArray(param)) return;
    this.lastStatusArray = param;
    const status = parseStatus(param);
    this.state.status ??= observableState(status);
    applyReport(this.state.status, status);
    if (!this.state.tempSliding) this.state.temp = status.setPoint;
  });

  /** Sends a command with one value. Shows the overlay when the command is sent. */
  private commonSingleMessage(method: string, value: number) {
    this.busy.sendWithOverlay(this.link, () => this.link.publish(`APPWT${this.mac}`, formatCommand(method, value)));
  }

  isButtonOn(button: PadButton): boolean {
    return this.state.status?.[buttonStatusFields[button]] === true;
  }

  toggleButton(button: PadButton): void {
    const { status, countdown } = this.state;
    if (!status) return;
    const isTimer = button === 't_on' || button === 't_off';
    const onValue = isTimer ? countdown : 1;
    toggleOptimistically(this, status, buttonStatusFields[button], newValue =>
      this.commonSingleMessage(button, newValue === 1 ? onValue : 0),
    );
  }

  dragTemperature(temp: number): void {
    if (this.state.status) Object.assign(this.state, { temp, tempSliding: true });
  }

  /** Runs when the gesture is interrupted. The slider shows the reported set point again. */
  cancelTemperatureDrag(): void {
    Object.assign(this.state, { temp: this.state.status?.setPoint ?? NaN, tempSliding: false });
  }

  setTemperature(temp: number): void {
    if (!this.state.status) return;
    Object.assign(this.state, { temp, tempSliding: false });
    this.commonSingleMessage('s_temp', temp);
    this.busy.keepUntil(() => this.state.status?.setPoint === temp);
  }

  /** Upgrades the firmware of the Wi-Fi module, without asking for confirmation and without an overlay. */
  guJianShengJi(): void {
    this.upgrade.requestWifiUpgrade(this.link, this.device, { formatCommand: wifiUploadCommand });
  }

  openZoneTemperatures(): void {
    const params = { ...this.params, data: this.lastStatusArray, title: t('DIANRETAN实时温度') };
    this.navigation.navigate('SheBeiCaoZuoIndexDianReTanBedScreen', params);
  }
}
