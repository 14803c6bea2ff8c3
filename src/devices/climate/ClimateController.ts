/** The base class for the screens of climate controllers, which regulate temperature and humidity. */
import { Screen, observableState } from '../../navigation/Screen';
import { reloadDeviceList } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceFromParams } from '../kit/binding/deviceFromParams';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import type { Inching } from '../kit/entry/Inching';
import type { PendingEdit } from '../kit/entry/PendingEdit';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { decimalTextFilter, formatNumberForCommand } from '../kit/entry/numberText';
import { warnIfUnitChanged } from '../kit/entry/warnIfUnitChanged';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import type { BrokerLink } from '../kit/link/BrokerLink';
import { unitSymbol } from '../kit/readings/temperatureUnits';
import { parseNumber } from '../kit/readings/parseNumber';
import type { DeviceParams } from '../record';
import { type Bound, Channel } from './Channel';

export type Unit = 'C' | 'F';
export type Mode = 'automatic' | 'manual';
/** The key of an input: "otp" is the stop temperature, the others are for the humidity. */
export type BoundField = 'otp' | Bound;

/** The texts and inputs that differ between the controllers. */
export interface PageLayout {
  /** The heading above the cards of the channels. */
  section: TextKey;
  /** Shown instead of the firmware version if there is no newer one. */
  upToDateText?: TextKey;
  /** The cards for temperature and humidity: the caption of the reading, and the inputs. */
  cards: Record<Mode, readonly [CardLayout, CardLayout]>;
}
type CardLayout = { caption: TextKey; fields: readonly Bound[] };

export abstract class ClimateController extends Screen<DeviceParams> {
  readonly device = deviceFromParams(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    /** Whether the device is online. `undefined` until the broker reports it. */
    zaiXian: undefined as boolean | undefined,
    /** The firmware version of the Wi-Fi module. */
    guJianVersion: '',
    /**
     * Whether the automatic mode is on. `undefined` until the first report. The screen then looks as in manual mode.
     */
    isZiDong: undefined as boolean | undefined,
    /**
     * The displayed unit. It changes before the device confirms the user's choice. `undefined` until the first report.
     */
    unit: undefined as Unit | undefined,
    isSensorMissing: false,
    /** Whether the emergency stop is on. Always `undefined` for controllers that have none. */
    jiTing: undefined as boolean | undefined,
  });
  readonly busy = new BusyOverlay(this);
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly temperature = new Channel(this, this.device, 0);
  readonly humidity = new Channel(this, this.device, 1);
  readonly channels = [this.temperature, this.humidity] as const;

  abstract readonly layout: PageLayout;
  protected abstract readonly link: BrokerLink;
  /** The inching setting of each channel. Empty for controllers without inching. */
  readonly inchings: readonly Inching[] = [];

  abstract setUnit(unit: Unit): void;
  /** "Set mode": switches between automatic and manual mode. */
  abstract sheZhiMoShi(automatic: boolean): void;
  /** "Switch": turns the relay on or off. */
  abstract kaiGuan(channel: Channel): void;
  /** Sends the power-on state that the user has chosen. */
  protected abstract upShangDianStatus(channel: Channel, code: PowerOnCode): void;
  /** "Calibrate": sends the offset that the user has typed. */
  protected abstract jiaoZheng(channel: Channel, offset: string): void;

  /** Only for controllers where a typed limit is sent as soon as the user leaves the input. */
  readonly pendingEdit?: PendingEdit<BoundField>;
  /** Only for controllers where the user taps "Save" to send a range. */
  changeBound?(channel: Channel, bound: Bound, text: string): void;
  /** Sends the range after a tap on "Save". */
  saveRange?(channel: Channel): void;
  /** Saves the inching setting. */
  jiDianQiZiSuoUpdate?(channel: Channel): void;
  toggleEmergencyStop?(): void;

  get mode(): Mode {
    return this.state.isZiDong ? 'automatic' : 'manual';
  }

  protected override onOpen() {
    const allSchedules = this.channels.map(({ schedules }) => schedules);
    for (const schedules of allSchedules) void schedules.getAllXunHuan();
    for (const schedules of allSchedules) void schedules.getAllDingShi();
    for (const schedules of allSchedules) void schedules.getAllYanShi();
    this.link.open();
    this.binding.loadShareCount();
    for (const schedules of allSchedules) schedules.reloadOnChanges();
  }

  protected override onClose() {
    reloadDeviceList();
  }

  getUnitSign({ isTemperature }: Channel): string {
    return isTemperature ? unitSymbol(this.state.unit, { fallback: '' }) : '%';
  }

  getMaxOffset({ isTemperature }: Channel): number {
    return isTemperature && this.state.unit === 'F' ? 18 : 10;
  }

  changeOffset(channel: Channel, text: string): void {
    // After clearing the field, the user types a new number, in the present unit.
    const typedUnit = text ? channel.offset.changes.unit : undefined;
    channel.offset.changeSettings({
      text: decimalTextFilter(text, { decimals: 1, negative: true }),
      unit: typedUnit ?? this.getUnitSign(channel),
    });
  }

  isOffsetInvalid(channel: Channel): boolean {
    return Math.abs(parseNumber(channel.offset.values.text)) > this.getMaxOffset(channel);
  }

  /**
   * Sends the offset. If the field contains no number, it shows the reported offset again. Does nothing while a command
   * runs: the overlay can't prevent a second tap, because it is below the dialog.
   */
  confirmOffset(channel: Channel): void {
    if (this.busy.state.kaiGuanZheZhao) return;
    const { unit: typedUnit } = channel.offset.changes;
    if (typedUnit !== undefined) {
      const hasUnitChanged = warnIfUnitChanged(this, typedUnit, this.getUnitSign(channel));
      if (hasUnitChanged) return channel.offset.clearChanges();
    }
    if (this.isOffsetInvalid(channel)) return;
    const offset = formatNumberForCommand(channel.offset.values.text);
    if (offset === undefined) {
      channel.offset.clearChanges();
      return this.showNotANumberToast();
    }
    channel.offset.sendChanges(() => this.jiaoZheng(channel, offset));
  }

  setPowerOnState(channel: Channel, code: PowerOnCode): void {
    channel.state.selectShangDianVisable = false;
    this.busy.caoZuoZhongEnable();
    this.upShangDianStatus(channel, code);
    this.busy.keepUntil(() => channel.state.shangDianStatus === code);
  }

  /** Upgrades the firmware of the Wi-Fi module. The overlay disappears after ten seconds, but the upgrade continues. */
  guJianShengJi(): void {
    if (this.device.guJianDownLoadUrl) this.busy.caoZuoZhongEnable('upgrade');
    this.upgrade.requestWifiUpgrade(this.link, this.device, { retry: () => this.guJianShengJi() });
  }

  protected showNotANumberToast(): void {
    this.toast(t('SC1000311'));
  }
}
