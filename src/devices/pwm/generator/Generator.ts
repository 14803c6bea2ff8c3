/**
 * The main screen of a PWM generator with one or two channels. Switches show a tap immediately. All other values show
 * the last report.
 */
import { runInAction } from 'mobx';

import { type ScreenNavigation, Screen, observableState } from '../../../navigation/Screen';
import { reloadDeviceList } from '../../../shell/events';
import { joinTexts, t } from '../../../shell/i18n';
import { asOptionalText } from '../../../shell/backEnd/records';
import { ignoreSecondTap } from '../../../widgets/overlay/shield';
import { deviceFromParams } from '../../kit/binding/deviceFromParams';
import { Keypad } from '../../kit/entry/Keypad';
import { toggleOptimistically, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import { createDeviceSettingsParams } from '../../kit/settings/params';
import type { DeviceParams } from '../../record';
import type { GeneratorKind } from '../generatorKinds';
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
import { bandIndexOf, bandText, gearValueToFreq } from '../frequency';
import { PwmLink } from '../PwmLink';
import { type Mode, modes, type Panel } from './modes';
import { type ValueSource, type ValueRow, type ValueName, valueRowFactories } from './valueRows';

/** The work modes of a generator with two channels. Each number is the position in `modes.dual`. */
const dualWorkModes = { independent: 0, synchronous: 1, complementary: 2 };

export class Generator extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly keypad = new Keypad(this);
  readonly link: PwmLink;
  readonly modes: readonly Mode[];
  /**
   * "Device data": the last status. Each field is observable separately, because the counters change with every report.
   */
  readonly sheBeiData: Status;
  readonly channels: Channel[];
  readonly state = observableState({ hasReported: false, limits: [] as (Limits | undefined)[] });
  /** The settings of the device itself. The settings screen gets some of them as route parameters. */
  private settingParam: Settings | undefined;
  /** The firmware version of the Wi-Fi module. */
  private guJianVersion = '';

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
      refreshOn: [kind.subpageClosedEvent],
      subscriptions: { topics: ['returnisonline', 'PROWT', 'returnport', 'ClientProducerToServer'], qos: 0 },
      queries: ['find', 'CH-SETTING', 'SETTING', 'findport'],
      needsData: () => !this.isLoaded,
      paramHandlers: {
        pwm_return: param => {
          this.applyStatus(param);
          return true;
        },
        'CH-SETTING': param => this.applyLimits(param),
        SETTING: param => {
          this.settingParam = parseSettings(param);
          return true;
        },
      },
      reportHandlers: {
        [`returnisonline${macAddress}`]: ({ version }) =>
          (this.guJianVersion = asOptionalText(version) || this.guJianVersion),
      },
    });
  }

  protected override onOpen() {
    this.listen(this.kind.subpageClosedEvent, () => {
      // Take the link back: the subpage has closed its Bluetooth connection and its LAN socket.
      this.link.scanBluetoothSoon();
      this.link.lan.open();
    });
    this.setHeaderAction(() => this.gengDuoCaoZuo());
    this.link.open();
  }

  protected override onClose() {
    this.link.close();
    reloadDeviceList();
  }

  private applyStatus(param: unknown[]): void {
    const { status, channels } = parseStatus(this.kind.layout, param);
    runInAction(() => {
      applyReport(this.sheBeiData, status);
      this.channels.forEach((channel, n) => applyReport(channel, channels[n]!));
      this.state.hasReported = true;
    });
  }

  private applyLimits(param: unknown[]): boolean {
    const parsedLimits = parseLimits(this.kind.layout, param);
    this.state.limits = parsedLimits.map((limits, n) => limits ?? this.state.limits[n]);
    return parsedLimits.every(Boolean);
  }

  get isLoaded(): boolean {
    return this.state.hasReported && this.channels.every((_, n) => this.state.limits[n]);
  }

  /** Returns the data for the rows of a panel. Call this only if `isLoaded`. */
  getValueSource({ channel }: Panel): ValueSource {
    const limits = this.state.limits[channel]!;
    return { name: `CH${channel + 1}`, channel: this.channels[channel]!, limits, status: this.sheBeiData };
  }

  getValueRow(panel: Panel, name: ValueName): ValueRow {
    const source = this.getValueSource(panel);
    const value: ValueRow = valueRowFactories[name](source);
    return panel.titlesIncludeChannel ? { ...value, title: joinTexts(source.name, value.title) } : value;
  }

  /**
   * The frequency band of a channel. It can differ from the reported gear, because a value may be outside the range of
   * its gear.
   */
  currentBand(channelIndex: number): number {
    const { freqRange, freqValue } = this.channels[channelIndex]!;
    return bandIndexOf(gearValueToFreq(freqRange, freqValue));
  }
  currentBandText(channelIndex: number): string {
    return bandText(this.currentBand(channelIndex));
  }

  /** The wave to draw for a channel. `dutyCycle` is in percent and `phase` in degrees. */
  getWave(channelIndex: number): { dutyCycle: number; phase: number } {
    const { sheBeiData: status } = this;
    const channel = this.channels[channelIndex]!;
    const dutyIfOn = (flag: number) => (flag === 1 ? channel.dutyCycle / 10 : 0);
    if (this.kind.name === 'single') return { dutyCycle: dutyIfOn(status.runState), phase: 0 };
    return { dutyCycle: dutyIfOn(channel.enable), phase: this.getPhase(channelIndex) };
  }

  /** Returns the phase of one of two channels in the present work mode, in degrees. */
  private getPhase(channelIndex: number): number {
    const { workMode } = this.sheBeiData;
    if (workMode === dualWorkModes.independent) return 0;
    if (workMode === dualWorkModes.synchronous) return this.channels[channelIndex]!.phase;
    // Complementary channels: the second one is on while the first one is off.
    return 180 * channelIndex;
  }

  /** Switches a value of the status, or of a channel, between 0 and 1, and sends the command. */
  toggleField(method: string, name: string, fields: Record<string, number> = this.sheBeiData): void {
    toggleOptimistically(this, fields, name, newValue => this.link.sheBeiSet(method, newValue));
  }

  /** Sends the work mode that the user has chosen. */
  handleChangeMode(mode: number): void {
    this.link.sheBeiSet('MODE', mode);
    // No overlay blocks the second tap of a double tap here, so ignore that tap explicitly.
    ignoreSecondTap();
  }

  /** Always sends STOP, even if the output seems to be stopped. Sends START only if the output isn't running. */
  setRunning(shouldRun: boolean): void {
    const { sheBeiData: status } = this;
    if (status.power !== 1) return this.toastAtTop(t('无法启动电源未接通'));
    const isRunning = status.runState === 1;
    if (shouldRun && isRunning) return;
    const runState = Number(shouldRun);
    setOptimistically(this, status, 'runState', runState, () => this.link.sheBeiSet('ONOFF', runState));
  }

  sendSliderValue(panel: Panel, name: ValueName, newValue: number): void {
    const { method, slider } = this.getValueRow(panel, name);
    if (slider) this.link.sheBeiSet(method, slider.toParam(newValue));
  }

  editValue(panel: Panel, name: ValueName): void {
    const { title, keypad } = this.getValueRow(panel, name);
    // Get the row again for the check, because new limits may be reported while the keypad is open.
    const send = (numberText: string, { unit }: { unit: string }) =>
      this.handleConfirm(numberText, unit, this.getValueRow(panel, name));
    this.keypad.open({ ...keypad, title, send });
  }

  /** Sends the number from the keypad, or shows a toast if it is out of range. */
  private handleConfirm(numberText: string, unit: string, { method, parseInput, errorText }: ValueRow): void {
    const param = parseInput(numberText, unit);
    if (param === undefined) this.toastAtTop(errorText);
    else this.link.sheBeiSet(method, param);
  }

  openLimits({ channel, limitsTitle }: Panel): void {
    if (!limitsTitle) return;
    const params = { title: limitsTitle(), macAddress: this.device.macAddress, channel, ...this.link.routeParams };
    this.navigation.navigate(this.kind.limitsRoute, params satisfies LimitsParams);
  }

  /** "More operations": opens the settings screen. */
  gengDuoCaoZuo(): void {
    const { device, settingParam, guJianVersion } = this;
    const nullIfZero = (value: number | undefined) => (value === 0 ? null : value);
    this.navigation.navigate(this.kind.operationRoute, {
      ...createDeviceSettingsParams(device),
      zaiXian: this.link.isOnlineAtBroker ?? false,
      isShare: device.share,
      guJianVersion,
      chanPinGuJianVersion: nullIfZero(settingParam?.firmware),
      chanPinXingHao: nullIfZero(settingParam?.model),
      daoChuData: [],
      ...this.link.routeParams,
    } satisfies OperationParams);
  }
}
