/** What the controllers of temperature and humidity have in common: two channels, a unit, a mode, and what their page asks of them. */
import { Screen, observableState } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import type { Inching } from '../kit/entry/Inching';
import type { PendingEdit } from '../kit/entry/PendingEdit';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { decimalTextFilter, toWireNumber } from '../kit/entry/numberText';
import { wifiModuleFirmware, Upgrade } from '../kit/firmware/Upgrade';
import { BusyOverlay } from '../kit/link/BusyOverlay';
import type { DeviceLink } from '../kit/link/DeviceLink';
import { unitSymbol } from '../kit/readings/degrees';
import { numberOf } from '../kit/readings/numberOf';
import type { DeviceParams } from '../record';
import { type Bound, Channel } from './Channel';

export type Unit = 'C' | 'F';
export type Mode = 'automatic' | 'manual';
/** The stop temperature, or a bound of the humidity. */
export type BoundField = 'otp' | Bound;

/** What a controller's page shows that the other's does not. */
export interface PageLayout {
  section: TextKey;
  /** In place of a firmware that is the latest. */
  upToDateText?: TextKey;
  /** The temperature's card and the humidity's: the word at the reading, and the fields. */
  cards: Record<Mode, readonly [CardLayout, CardLayout]>;
}
type CardLayout = { caption: TextKey; fields: readonly Bound[] };

export abstract class ClimateController extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = observableState({
    zaiXian: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Nothing until the device has told; the page is then that of the manual mode. */
    isZiDong: undefined as boolean | undefined,
    /** As it is shown: a choice counts before the device has taken it. Nothing until the device has told. */
    unit: undefined as Unit | undefined,
    isSensorMissing: false,
    /** The emergency stop, of a controller that has one. */
    jiTing: undefined as boolean | undefined,
  });
  readonly busy = new BusyOverlay(this, { toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, wifiModuleFirmware(this));
  readonly temperature = new Channel(this, this.device, 0);
  readonly humidity = new Channel(this, this.device, 1);
  readonly channels = [this.temperature, this.humidity] as const;

  abstract readonly layout: PageLayout;
  protected abstract readonly link: DeviceLink;
  /** One for each channel, or none. */
  readonly inchings: readonly Inching[] = [];

  abstract setUnit(unit: Unit): void;
  abstract sheZhiMoShi(automatic: boolean): void;
  abstract kaiGuan(channel: Channel): void;
  protected abstract upShangDianStatus(channel: Channel, code: PowerOnCode): void;
  protected abstract jiaoZheng(channel: Channel, offset: string): void;

  /** The bounds go out one by one, each when its field is left; or else both with "Save". */
  readonly pendingEdit?: PendingEdit<BoundField>;
  changeBound?(channel: Channel, bound: Bound, text: string): void;
  save?(channel: Channel): void;
  jiDianQiZiSuoUpdate?(channel: Channel): void;
  toggleEmergencyStop?(): void;

  get mode(): Mode {
    return this.state.isZiDong ? 'automatic' : 'manual';
  }

  protected override onOpen() {
    const allSchedules = this.channels.map(({ schedules }) => schedules);
    for (const queryName of ['getAllXunHuan', 'getAllDingShi', 'getAllYanShi'] as const)
      for (const schedules of allSchedules) void schedules[queryName]();
    this.link.open();
    this.binding.open();
    for (const schedules of allSchedules) schedules.reloadOnChanges();
  }

  protected override onClose() {
    emit('refSheBeiFenLei');
  }

  unitSignOf({ isTemperature }: Channel): string {
    return isTemperature ? unitSymbol(this.state.unit, '℉', '') : '%';
  }

  maxOffset({ isTemperature }: Channel): number {
    return isTemperature && this.state.unit === 'F' ? 18 : 10;
  }

  changeOffset({ offset }: Channel, text: string): void {
    offset.change({ text: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  /** A lone minus is an error only for the humidity. */
  isOffsetInvalid(channel: Channel): boolean {
    const absoluteOffset = Math.abs(numberOf(channel.offset.values.text || '0'));
    return absoluteOffset > this.maxOffset(channel) || (!channel.isTemperature && Number.isNaN(absoluteOffset));
  }

  /** The cover lies below the dialog, and can't keep a second tap away. */
  confirmOffset(channel: Channel): void {
    if (this.busy.state.kaiGuanZheZhao || this.isOffsetInvalid(channel)) return;
    const offset = toWireNumber(channel.offset.values.text);
    if (offset === undefined) this.toastNotANumber();
    else channel.offset.send(() => this.jiaoZheng(channel, offset));
  }

  setPowerOn(channel: Channel, code: PowerOnCode): void {
    channel.state.selectShangDianVisable = false;
    this.busy.caoZuoZhongEnable();
    this.upShangDianStatus(channel, code);
  }

  /** Under the ordinary cover, whose time runs out while the upgrade goes on. */
  guJianShengJi(): void {
    if (this.device.guJianDownLoadUrl) this.busy.caoZuoZhongEnable('upgrade');
    this.upgrade.request(this.link, this.device, { retry: () => this.guJianShengJi() });
  }

  protected toastNotANumber(): void {
    this.toast(t('SC1000311'));
  }
}
