/** What the controllers of temperature and humidity have in common: two channels, a unit, a mode, and what their page asks of them. */
import { Screen, watched } from '../../navigation/Screen';
import { emit } from '../../shell/events';
import { t, type TextKey } from '../../shell/i18n';
import { deviceOf } from '../kit/binding/deviceOf';
import { DeviceBinding } from '../kit/binding/DeviceBinding';
import type { Inching } from '../kit/entry/Inching';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { onWire } from '../kit/entry/typed';
import { moduleOf, Upgrade } from '../kit/firmware/Upgrade';
import { Busy } from '../kit/line/Busy';
import type { DeviceLink } from '../kit/line/DeviceLink';
import { unitSign } from '../kit/readings/degrees';
import type { DeviceParams } from '../record';
import { type Bound, Channel } from './Channel';

export type Unit = 'C' | 'F';
export type Mode = 'automatic' | 'manual';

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
    zaiXian: false,
    /** The Wi-Fi module's firmware. */
    guJianVersion: '',
    /** Nothing until the device has told; the page is then that of the manual mode. */
    isZiDong: undefined as boolean | undefined,
    /** As it is shown: a choice counts before the device has taken it. */
    unit: 'C' as Unit,
    sensorMissing: false,
    /** The emergency stop, of a controller that has one. */
    jiTing: false,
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
  /** Asks for the opposite of what the relay last said. */
  abstract kaiGuan(channel: Channel): void;
  abstract typeBound(channel: Channel, bound: Bound, text: string): void;
  protected abstract upShangDianStatus(channel: Channel, code: PowerOnCode): void;
  protected abstract jiaoZheng(channel: Channel, offset: string): void;

  /** A field of that mode's card has lost the focus. */
  leaveBound?(channel: Channel, bound: Bound, mode: Mode): void;
  save?(channel: Channel): void;
  jiDianQiZiSuoUpdate?(channel: Channel): void;
  switchStop?(): void;

  get mode(): Mode {
    return this.state.isZiDong ? 'automatic' : 'manual';
  }

  /** The field that has the focus is left. */
  endEdit(channel: Channel, mode: Mode): void {
    const { editing } = channel;
    channel.leave();
    if (editing) this.leaveBound?.(channel, editing, mode);
  }

  protected override open() {
    this.beforeClosing(() => this.channels.forEach(channel => this.endEdit(channel, this.mode)));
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
    return isTemperature ? unitSign(this.state.unit) : '%';
  }

  offsetLimitOf({ isTemperature }: Channel): number {
    return isTemperature && this.state.unit === 'F' ? 18 : 10;
  }

  confirmOffset(channel: Channel): void {
    const { jiaoZheng, jiaoZhengError } = channel.state;
    if (jiaoZhengError) return;
    const offset = onWire(jiaoZheng);
    if (offset === undefined) this.refuseEntry();
    else {
      channel.offsetSent();
      this.jiaoZheng(channel, offset);
    }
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
