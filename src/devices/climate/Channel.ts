/** One half of a controller: a sensor, the range that it is kept in, and the relay that does it. */
import { type Screen, watched } from '../../navigation/Screen';
import { Schedules } from '../kit/schedules/Schedules';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { decimalTextFilter } from '../kit/entry/typed';
import { numberOf } from '../kit/readings/numberOf';
import type { WorkState } from '../kit/readings/workStates';
import type { DeviceRecord } from '../record';

export type Bound = 'start' | 'end';
export const bounds: readonly Bound[] = ['start', 'end'];

export const loading: WorkState = { picture: 'waiting', text: 'SC1000220' };

/** Whatever is `undefined` here has not been reported. */
export class Channel {
  readonly state = watched({
    /** In the unit that is shown. */
    reading: undefined as string | undefined,
    kaiGuan: undefined as boolean | undefined,
    work: loading,
    alarm: false,
    /** The power-on state that the picker ticks, and the one that the card names. */
    shangDianStatus: undefined as PowerOnCode | undefined,
    shangDianType: undefined as PowerOnCode | undefined,
    selectShangDianVisable: false,
    /** The range has been edited, and waits for "Save". */
    baoCunShow: false,
    isShowJiaoZheng: false,
    /** The text of the offset's field. */
    jiaoZheng: '',
    /** Only the next key takes it back: no report does, and no other unit. */
    jiaoZhengError: false,
  });
  /** The range as the device has it, and as its fields hold it: neither reported nor typed, they hold nothing. */
  readonly reported = watched<Record<Bound, string | undefined>>({ start: undefined, end: undefined });
  readonly typed = watched<Record<Bound, string | undefined>>({ start: undefined, end: undefined });
  /** Has the focus, so its text is the user's. */
  editing?: Bound;
  /** The offset has been typed since its dialog opened. */
  private isOffsetTyped = false;
  readonly schedules: Schedules;

  constructor(
    screen: Screen,
    device: DeviceRecord,
    /** 0 is the temperature's, 1 the humidity's. The back end counts from 1. */
    readonly index: 0 | 1,
  ) {
    this.schedules = new Schedules(screen, device, { fenLu: String(index + 1) });
  }

  get isTemperature(): boolean {
    return this.index === 0;
  }

  enter(bound: Bound): void {
    this.editing = bound;
  }

  leave(): void {
    this.editing = undefined;
  }

  /** The fields are gone, and what was being typed with them. */
  drop(): void {
    if (this.editing) this.typed[this.editing] = this.reported[this.editing];
    this.leave();
  }

  /** Between two keys it must not change the number that is being typed. */
  boundReported(bound: Bound, text: string | undefined): void {
    this.reported[bound] = text;
    if (bound !== this.editing) this.typed[bound] = text;
  }

  offsetReported(text: string): void {
    if (this.isOffsetTyped && this.state.isShowJiaoZheng) return;
    this.isOffsetTyped = false;
    this.state.jiaoZheng = text;
  }

  offsetSent(): void {
    this.isOffsetTyped = false;
  }

  powerOnReported(code: PowerOnCode | undefined): void {
    this.state.shangDianStatus = this.state.shangDianType = code;
  }

  /** A humidity is never negative. */
  filtered(text: string): string {
    return decimalTextFilter(text, { decimals: 1, negative: this.isTemperature });
  }

  typeOffset(typed: string, limit: number): void {
    const text = decimalTextFilter(typed, { decimals: 1, negative: true });
    const size = Math.abs(numberOf(text || '0'));
    this.isOffsetTyped = true;
    // A lone minus is an error only for the humidity.
    Object.assign(this.state, {
      jiaoZheng: text,
      jiaoZhengError: this.isTemperature ? size > limit : !(size <= limit),
    });
  }
}
