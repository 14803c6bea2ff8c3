/** The screen of a PWM generator with one or two channels. All but its switches shows the last report. */
import { runInAction } from 'mobx';

import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { joinTexts, t } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { swallowSecondTap } from '../../../widgets/overlay/shield';
import { deviceOf } from '../../kit/binding/deviceOf';
import { Keypad } from '../../kit/entry/Keypad';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { deviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { GeneratorKind } from '../kinds';
import type { LimitsParams } from '../limits/PwmSettingPage';
import type { OperationParams } from '../operation/PwmCaoZuo';
import {
  type Channel,
  type Limits,
  parseLimits,
  parseSettings,
  parseStatus,
  type Settings,
  type Status,
} from '../protocol';
import { bandIndexOf, bandText, gearValueToFreq } from '../gears';
import { PwmLink } from '../PwmLink';
import { type Mode, modes, type Panel } from './modes';
import { type ValueSource, type ValueRow, type ValueName, values } from './values';

export class Generator extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly keypad = new Keypad(this);
  readonly link: PwmLink;
  readonly modes: readonly Mode[];
  /** The last status. Each of its fields is watched by itself: the counters move with every report. */
  readonly sheBeiData: Status;
  readonly channels: Channel[];
  readonly state = observableState({ hasReported: false, limits: [] as (Limits | undefined)[] });
  /** These three are only handed on. */
  private settingParam: Settings | undefined;
  private guJianVersion = '';
  private zaiXian = false;

  constructor(
    navigation: ScreenNavigation<DeviceParams>,
    readonly kind: GeneratorKind,
  ) {
    super(navigation);
    const { status, channels } = parseStatus(kind.layout, []);
    this.sheBeiData = observableState(status);
    this.channels = channels.map(observableState);
    this.modes = modes[kind.name];
    const { macAddress } = this.device;
    this.link = new PwmLink(this, {
      macAddress,
      reconnectOn: [kind.subpageClosedEvent],
      subscriptions: { topics: ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'], qos: 0 },
      queries: ['find', 'CH-SETTING', 'SETTING', 'findport'],
      needsData: () => !this.isLoaded,
      paramHandlers: {
        pwm_return: param => this.takeStatus(param),
        'CH-SETTING': param => this.applyLimits(param),
        SETTING: param => Boolean((this.settingParam = parseSettings(param))),
      },
      reportHandlers: {
        [`returnisonline${macAddress}`]: ({ isOnLine, version }) => {
          this.guJianVersion = asOptionalText(version) ?? '';
          this.zaiXian = Boolean(isOnLine);
        },
      },
    });
  }

  protected override onOpen() {
    this.listen(this.kind.subpageClosedEvent, () => {
      this.link.scanBluetoothSoon();
      this.link.lan.open();
    });
    this.navigation.setParams({ navigateCaoZuoPress: () => this.gengDuoCaoZuo() });
    this.link.open();
  }

  protected override onClose() {
    this.link.close();
    emit('refSheBeiFenLei');
  }

  private takeStatus(param: unknown[]): true {
    const { status, channels } = parseStatus(this.kind.layout, param);
    runInAction(() => {
      applyReport(this.sheBeiData, status);
      this.channels.forEach((channel, n) => applyReport(channel, channels[n]!));
      this.state.hasReported = true;
    });
    return true;
  }

  private applyLimits(param: unknown[]): boolean {
    const parsedLimits = parseLimits(this.kind.layout, param);
    this.state.limits = parsedLimits.map((limits, n) => limits ?? this.state.limits[n]);
    return parsedLimits.every(Boolean);
  }

  get isLoaded(): boolean {
    return this.state.hasReported && this.channels.every((_, n) => this.state.limits[n]);
  }

  /** Only once it is loaded. */
  getSource({ channel }: Panel): ValueSource {
    const limits = this.state.limits[channel]!;
    return { name: `CH${channel + 1}`, channel: this.channels[channel]!, limits, status: this.sheBeiData };
  }

  getRow(panel: Panel, name: ValueName): ValueRow {
    const source = this.getSource(panel);
    const value: ValueRow = values[name](source);
    return panel.titlesIncludeChannel ? { ...value, title: joinTexts(source.name, value.title) } : value;
  }

  /** By the size of a channel's frequency, whatever gear it came in. */
  currentBand(channelIndex: number): number {
    const { freqRange, freqValue } = this.channels[channelIndex]!;
    return bandIndexOf(gearValueToFreq(freqRange, freqValue));
  }
  currentBandText(channelIndex: number): string {
    return bandText(this.currentBand(channelIndex));
  }

  getWave(channelIndex: number): { dutyCycle: number; phase: number } {
    const { sheBeiData: status } = this;
    const channel = this.channels[channelIndex]!;
    const dutyIfOn = (flag: number) => (flag === 1 ? channel.dutyCycle / 10 : 0);
    if (this.kind.name === 'single') return { dutyCycle: dutyIfOn(status.runState), phase: 0 };
    return { dutyCycle: dutyIfOn(channel.enable), phase: [0, channel.phase][status.workMode] ?? 180 * channelIndex };
  }

  toggle(method: string, name: string, fields: Record<string, number> = this.sheBeiData): void {
    toggleOptimistically(this, fields, name, newValue => this.link.sheBeiSet(method, newValue));
  }

  /** No cover takes the second tap of a double tap here. */
  handleChangeMode(mode: number): void {
    this.link.sheBeiSet('MODE', mode);
    swallowSecondTap();
  }

  /** Whoever taps STOP gets a STOP. A START does nothing to an output that runs and goes on running. */
  setRunning(shouldRun: boolean): void {
    const { sheBeiData: status } = this;
    const runState = Number(shouldRun);
    if (status.power !== 1) this.toastAtTop(t('无法启动电源未接通'));
    else if (!shouldRun || status.runState !== 1)
      setOptimistically(this, status, 'runState', runState, () => this.link.sheBeiSet('ONOFF', runState));
  }

  onSliderReleased(panel: Panel, name: ValueName, newValue: number): void {
    const { method, slider } = this.getRow(panel, name);
    if (slider) this.link.sheBeiSet(method, slider.toParam(newValue));
  }

  edit(panel: Panel, name: ValueName): void {
    const { title, keypad } = this.getRow(panel, name);
    // The row is read anew at the end: limits may be reported while the keypad is open.
    const send = (number: string, { unit }: { unit: string }) =>
      this.handleConfirm(number, unit, this.getRow(panel, name));
    this.keypad.open({ ...keypad, title, send });
  }

  private handleConfirm(number: string, unit: string, { method, parseInput, errorText }: ValueRow): void {
    const param = parseInput(number, unit);
    if (param === undefined) this.toastAtTop(errorText);
    else this.link.sheBeiSet(method, param);
  }

  openLimits({ channel, limitsTitle }: Panel): void {
    if (!limitsTitle) return;
    const params = { title: limitsTitle(), macAddress: this.device.macAddress, channel, ...this.link.routeParams };
    this.navigation.navigate(this.kind.limitsRoute, params satisfies LimitsParams);
  }

  gengDuoCaoZuo(): void {
    const { device, settingParam, zaiXian, guJianVersion } = this;
    const codeOrNull = (value: number | undefined) => (value === 0 ? null : value);
    this.navigation.navigate(this.kind.operationRoute, {
      ...deviceSettingsParams(device),
      zaiXian,
      isShare: device.share,
      guJianVersion,
      chanPinGuJianVersion: codeOrNull(settingParam?.firmware),
      chanPinXingHao: codeOrNull(settingParam?.model),
      daoChuData: [],
      ...this.link.routeParams,
    } satisfies OperationParams);
  }
}
