/** The screen of a PWM generator with one or two channels. All but its switches shows the last report. */
import { runInAction } from 'mobx';

import { type Place, Screen, watched } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { joined, t } from '../../../shell/i18n';
import { maybeText } from '../../../shell/backEnd/records';
import { swallowSecondTap } from '../../../widgets/overlay/shield';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { flip, takeIn, turn } from '../../kit/line/turn';
import { aboutDevice } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { Kind } from '../kinds';
import type { LimitsParams } from '../limits/PwmSettingPage';
import type { OperationParams } from '../operation/PwmCaoZuo';
import {
  type Channel,
  type Limits,
  readLimits,
  readSettings,
  readStatus,
  type Settings,
  type Status,
} from '../protocol';
import { bandIndexOf, bandText, gearValueToFreq } from '../gears';
import { PwmLink } from '../PwmLink';
import { type Mode, modes, type Panel } from './modes';
import { type Source, type Value, type ValueName, values } from './values';

export class Generator extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly keypad = new Keypad(this);
  readonly link: PwmLink;
  readonly modes: readonly Mode[];
  /** The last status. Each of its fields is watched by itself: the counters move with every report. */
  readonly sheBeiData: Status;
  readonly channels: Channel[];
  readonly state = watched({ reported: false, limits: [] as (Limits | undefined)[] });
  /** These three are only handed on. */
  private settingParam: Settings | undefined;
  private guJianVersion = '';
  private zaiXian = false;

  constructor(
    place: Place<DeviceParams>,
    readonly kind: Kind,
  ) {
    super(place);
    const { status, channels } = readStatus(kind.layout, []);
    this.sheBeiData = watched(status);
    this.channels = channels.map(watched);
    this.modes = modes[kind.name];
    const { macAddress } = this.device;
    this.link = new PwmLink(this, {
      macAddress,
      renewOn: [kind.event],
      subscribes: { topics: ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'], qos: 0 },
      asks: ['find', 'CH-SETTING', 'SETTING', 'findport'],
      lacks: () => !this.isLoaded,
      takes: {
        pwm_return: param => this.takeStatus(param),
        'CH-SETTING': param => this.takeLimits(param),
        SETTING: param => Boolean((this.settingParam = readSettings(param))),
      },
      reports: {
        [`returnisonline${macAddress}`]: ({ isOnLine, version }) => {
          this.guJianVersion = maybeText(version) ?? '';
          this.zaiXian = Boolean(isOnLine);
        },
      },
    });
  }

  protected override open() {
    this.listen(this.kind.event, () => {
      this.link.scanSoon();
      this.link.lan.open();
    });
    this.place.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override close() {
    this.link.close();
    emit('refSheBeiFenLei');
  }

  private takeStatus(param: unknown[]): true {
    const { status, channels } = readStatus(this.kind.layout, param);
    runInAction(() => {
      takeIn(this.sheBeiData, status);
      this.channels.forEach((channel, n) => takeIn(channel, channels[n]!));
      this.state.reported = true;
    });
    return true;
  }

  private takeLimits(param: unknown[]): boolean {
    const read = readLimits(this.kind.layout, param);
    this.state.limits = read.map((limits, n) => limits ?? this.state.limits[n]);
    return read.every(Boolean);
  }

  get isLoaded(): boolean {
    return this.state.reported && this.channels.every((_, n) => this.state.limits[n]);
  }

  /** Only once it is loaded. */
  sourceOf({ channel }: Panel): Source {
    const limits = this.state.limits[channel]!;
    return { name: `CH${channel + 1}`, channel: this.channels[channel]!, limits, status: this.sheBeiData };
  }

  rowOf(panel: Panel, name: ValueName): Value {
    const source = this.sourceOf(panel);
    const value: Value = values[name](source);
    return panel.named ? { ...value, title: joined(source.name, value.title) } : value;
  }

  /** By the size of a channel's frequency, whatever gear it came in. */
  currentBand(n: number): number {
    const { freqRange, freqValue } = this.channels[n]!;
    return bandIndexOf(gearValueToFreq(freqRange, freqValue));
  }
  currentBandText(n: number): string {
    return bandText(this.currentBand(n));
  }

  waveOf(n: number): { dutyCycle: number; phase: number } {
    const { sheBeiData: status } = this;
    const channel = this.channels[n]!;
    const dutyWhile = (flag: number) => (flag === 1 ? channel.dutyCycle / 10 : 0);
    if (this.kind.name === 'single') return { dutyCycle: dutyWhile(status.runState), phase: 0 };
    return { dutyCycle: dutyWhile(channel.enable), phase: [0, channel.phase][status.workMode] ?? 180 * n };
  }

  flip(method: string, name: string, shown: Record<string, number> = this.sheBeiData): void {
    flip(this, shown, name, to => this.link.sheBeiSet(method, to));
  }

  /** No cover takes the second tap of a double tap here. */
  handleChangeMode(mode: number): void {
    this.link.sheBeiSet('MODE', mode);
    swallowSecondTap();
  }

  /** Whoever taps STOP gets a STOP. A START does nothing to an output that runs and goes on running. */
  run(wanted: boolean): void {
    const { sheBeiData: status } = this;
    const runState = Number(wanted);
    if (status.power !== 1) this.toastAtTop(t('无法启动电源未接通'));
    else if (!wanted || status.runState !== 1)
      turn(this, status, 'runState', runState, () => this.link.sheBeiSet('ONOFF', runState));
  }

  slid(panel: Panel, name: ValueName, to: number): void {
    const { method, slider } = this.rowOf(panel, name);
    if (slider) this.link.sheBeiSet(method, slider.paramOf(to));
  }

  edit(panel: Panel, name: ValueName): void {
    const { title, entry } = this.rowOf(panel, name);
    // The row is read anew at the end: limits may be reported while the keypad is open.
    const send = (number: string, { unit }: { unit: string }) =>
      this.handleConfirm(number, unit, this.rowOf(panel, name));
    this.keypad.open({ ...entry, title, send });
  }

  private handleConfirm(number: string, unit: string, { method, entered, refusal }: Value): void {
    const param = entered(number, unit);
    if (param === undefined) this.toastAtTop(refusal);
    else this.link.sheBeiSet(method, param);
  }

  openLimits({ channel, limitsTitle }: Panel): void {
    if (!limitsTitle) return;
    const params = { title: limitsTitle(), macAddress: this.device.macAddress, channel, ...this.link.handedOver };
    this.place.navigate(this.kind.limitsRoute, params satisfies LimitsParams);
  }

  gengDuoCaoZuo(): void {
    const { device, settingParam, zaiXian, guJianVersion } = this;
    const code = (slot: number | undefined) => (slot === 0 ? null : slot);
    this.place.navigate(this.kind.operationRoute, {
      ...aboutDevice(device),
      zaiXian,
      isShare: device.share,
      guJianVersion,
      chanPinGuJianVersion: code(settingParam?.firmware),
      chanPinXingHao: code(settingParam?.model),
      daoChuData: [],
      ...this.link.handedOver,
    } satisfies OperationParams);
  }
}
