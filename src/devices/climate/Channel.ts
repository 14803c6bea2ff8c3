/** One half of a controller: a sensor, the range that it is kept in, and the relay that does it. */
import { type Screen, observableState } from '../../navigation/Screen';
import { Draft } from '../kit/entry/Draft';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { Schedules } from '../kit/schedules/Schedules';
import type { WorkState } from '../kit/readings/workStates';
import type { DeviceRecord } from '../record';

export type Bound = 'start' | 'end';
export const bounds: readonly Bound[] = ['start', 'end'];
export type Range = Record<Bound, string | undefined>;

export const loadingState: WorkState = { icon: 'waiting', text: 'SC1000220' };

/** Whatever is `undefined` here has not been reported. */
export class Channel {
  readonly state = observableState({
    /** In the unit that is shown. */
    reading: undefined as string | undefined,
    kaiGuan: undefined as boolean | undefined,
    workState: loadingState,
    hasAlarm: false,
    /** The power-on state that the picker ticks, and the one that the card names. */
    shangDianStatus: undefined as PowerOnCode | undefined,
    shangDianType: undefined as PowerOnCode | undefined,
    selectShangDianVisable: false,
    isShowJiaoZheng: false,
  });
  readonly range = new Draft<Range>({ start: undefined, end: undefined });
  readonly offset = new Draft({ text: '' });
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

  applyPowerOn(code: PowerOnCode | undefined): void {
    this.state.shangDianStatus = this.state.shangDianType = code;
  }

  openOffset(): void {
    this.offset.clearChanges();
    this.state.isShowJiaoZheng = true;
  }
}
