/** What the controllers of temperature and humidity have in common: two channels, a unit, a mode, and what their page asks of them. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import type { Inching } from '../kit/entry/Inching';
import type { PendingEdit } from '../kit/entry/PendingEdit';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { decimalTextFilter, onWire } from '../kit/entry/typed';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Busy } from '../kit/line/Busy';
import type { DeviceLink } from '../kit/line/DeviceLink';
import { unitSign } from '../kit/readings/degrees';
import { numberOf } from '../kit/readings/numberOf';
import type { DeviceParams } from '../record';
import { type Bound, Channel } from './Channel';

export type Unit = 'C' | 'F';
export type Mode = 'automatic' | 'manual';
/** The stop temperature, or a bound of the humidity. */
export type BoundField = 'otp' | Bound;

/** What a controller's page shows that the other's does not. */
export interface Look {
  section: TextKey;
  /** In place of a firmware that is the latest. */
  upToDate?: TextKey;
  /** The temperature's card and the humidity's: the word at the reading, and the fields. */
  cards: Record<Mode, readonly [CardLook, CardLook]>;
}
type CardLook = { caption: TextKey; fields: readonly Bound[] };

export abstract class ClimateController extends Screen<DeviceParams> {
  readonly device = deviceOf(this);
  readonly mac = this.device.macAddress;
  readonly state = watched({
    zaiXian: undefined as boolean | undefined,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Nothing until the device has told; the page is then that of the manual mode. */
    isZiDong: undefined as boolean | undefined,
    /** As it is shown: a choice counts before the device has taken it. Nothing until the device has told. */
    unit: undefined as Unit | undefined,
    sensorMissing: false,
    /** The emergency stop, of a controller that has one. */
    jiTing: undefined as boolean | undefined,
  });
  readonly busy = new Busy(this, { toast: true });
  readonly binding = new DeviceBinding(this, this.device);
  readonly upgrade = new Upgrade(this, moduleOf(this));
  readonly temperature = new Channel(this, this.device, 0);
  readonly humidity = new Channel(this, this.device, 1);
  readonly channels = [this.temperature, this.humidity] as const;

  abstract readonly look: Look;
  protected abstract readonly link: DeviceLink;
  /** One for each channel, or none. */
  readonly inchings: readonly Inching[] = [];

  abstract chooseUnit(unit: Unit): void;
  abstract sheZhiMoShi(automatic: boolean): void;
  abstract kaiGuan(channel: Channel): void;
  protected abstract upShangDianStatus(channel: Channel, code: PowerOnCode): void;
  protected abstract jiaoZheng(channel: Channel, offset: string): void;

  /** The bounds go out one by one, each when its field is left; or else both with "Save". */
  readonly edit?: PendingEdit<BoundField>;
  typeBound?(channel: Channel, bound: Bound, text: string): void;
  save?(channel: Channel): void;
  jiDianQiZiSuoUpdate?(channel: Channel): void;
  switchStop?(): void;

  get mode(): Mode {
    return this.state.isZiDong ? 'automatic' : 'manual';
  }

  protected override open() {
    const all = this.channels.map(({ schedules }) => schedules);
    for (const count of ['getAllXunHuan', 'getAllDingShi', 'getAllYanShi'] as const)
      for (const schedules of all) void schedules[count]();
    this.link.open();
    this.binding.open();
    for (const schedules of all) schedules.follow();
  }

  protected override close() {
    emit('refSheBeiFenLei');
  }

  signOf({ isTemperature }: Channel): string {
    return isTemperature ? unitSign(this.state.unit, '℉', '') : '%';
  }

  offsetLimitOf({ isTemperature }: Channel): number {
    return isTemperature && this.state.unit === 'F' ? 18 : 10;
  }

  typeOffset({ offset }: Channel, text: string): void {
    offset.change({ text: decimalTextFilter(text, { decimals: 1, negative: true }) });
  }

  /** A lone minus is an error only for the humidity. */
  isOffsetWrong(channel: Channel): boolean {
    const size = Math.abs(numberOf(channel.offset.shown.text || '0'));
    return size > this.offsetLimitOf(channel) || (!channel.isTemperature && Number.isNaN(size));
  }

  /** The cover lies below the dialog, and can't keep a second tap away. */
  confirmOffset(channel: Channel): void {
    if (this.busy.state.kaiGuanZheZhao || this.isOffsetWrong(channel)) return;
    const offset = onWire(channel.offset.shown.text);
    if (offset === undefined) this.refuseEntry();
    else channel.offset.send(() => this.jiaoZheng(channel, offset));
  }

  choosePowerOn(channel: Channel, code: PowerOnCode): void {
    channel.state.selectShangDianVisable = false;
    this.busy.caoZuoZhongEnable();
    this.upShangDianStatus(channel, code);
  }

  /** Under the ordinary cover, whose time runs out while the upgrade goes on. */
  guJianShengJi(): void {
    if (this.device.guJianDownLoadUrl) this.busy.caoZuoZhongEnable('upgrade');
    this.upgrade.request(this.link, this.device, { again: () => this.guJianShengJi() });
  }

  protected refuseEntry(): void {
    this.toast(t('SC1000311'));
  }
}
