/** One of the two channels of a climate controller: temperature or humidity. Each has a sensor, a relay and a range. */
import { type Screen, observableState } from '../../navigation/Screen';
import { Draft } from '../kit/entry/Draft';
import type { PowerOnCode } from '../kit/entry/PowerOnDialog';
import { Schedules } from '../kit/schedules/Schedules';
import type { WorkState } from '../kit/readings/workStates';
import type { DeviceRecord } from '../record';

/** The relay starts to work when the reading reaches `start`, and stops at `end`. */
export type Bound = 'start' | 'end';
export const bounds: readonly Bound[] = ['start', 'end'];
export type Range = Record<Bound, string | undefined>;

export const loadingState: WorkState = { icon: 'waiting', text: 'SC1000220' };

export class Channel {
  /** Values are `undefined` until the device reports them. */
  readonly state = observableState({
    /** The temperature in the displayed unit, or the humidity in percent. */
    reading: undefined as string | undefined,
    /** "Switch": whether the relay is on. */
    kaiGuan: undefined as boolean | undefined,
    workState: loadingState,
    hasAlarm: false,
    /** The power-on state that is selected in the dialog. */
    shangDianStatus: undefined as PowerOnCode | undefined,
    /** The power-on state that the card shows. */
    shangDianType: undefined as PowerOnCode | undefined,
    /** Whether the dialog for the power-on state is open. */
    selectShangDianVisable: false,
    /** Whether the dialog for the calibration offset is open. */
    isShowJiaoZheng: false,
  });
  readonly range = new Draft<Range>({ start: undefined, end: undefined });
  /** `unit` is the sign of the unit in which the user has typed the text. `undefined` if the user has typed nothing. */
  readonly offset = new Draft({ text: '', unit: undefined as string | undefined });
  readonly schedules: Schedules;

  constructor(
    screen: Screen,
    device: DeviceRecord,
    /** 0 is the temperature, 1 is the humidity. The back end counts the channels from 1. */
    readonly index: 0 | 1,
  ) {
    this.schedules = new Schedules(screen, device, { fenLu: String(index + 1) });
  }

  get isTemperature(): boolean {
    return this.index === 0;
  }

  applyPowerOnState(code: PowerOnCode | undefined): void {
    this.state.shangDianType = code;
    this.state.shangDianStatus = code;
  }

  openOffsetDialog(): void {
    this.offset.clearChanges();
    this.state.isShowJiaoZheng = true;
  }
}
