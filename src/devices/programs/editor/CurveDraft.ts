/** The segments of a curve while the user edits them. */
import { observableState } from '../../../navigation/Screen';
import type { TextKey } from '../../../shell/i18n';
import type { Segment } from '../kinds/program';
import { NumberDraft } from '../numbers/NumberDraft';
import { formatSecondsAsMinutes, parseMinutesAsSeconds, stepPeriodRule, regulatorValueRule } from '../numbers/rules';

export const maxSegments = 5;
/** Changes the set point by 1 every minute, and lasts one minute. */
const newSegment: Segment = [60, 1, 60];

let lastKey = 0;

export class SegmentDraft {
  readonly key = ++lastKey;
  readonly period: NumberDraft;
  readonly change: NumberDraft;
  readonly duration: { seconds: number };

  constructor([period, change, duration]: Segment) {
    this.period = new NumberDraft(period, () => stepPeriodRule);
    this.change = new NumberDraft(change, () => regulatorValueRule);
    this.duration = observableState({ seconds: Number.isFinite(duration) ? duration : 0 });
  }

  get hours(): number {
    return Math.floor(this.duration.seconds / 3600);
  }
  get minutes(): number {
    return Number(formatSecondsAsMinutes(this.duration.seconds % 3600));
  }

  setHours(hours: number): void {
    this.duration.seconds = hours * 3600 + (this.duration.seconds % 3600);
  }
  /** With 60 minutes or more, the hours change too. */
  setMinutes(minutes: number): void {
    this.duration.seconds = this.hours * 3600 + Math.round(minutes * 60);
  }
}

export class CurveDraft {
  readonly state: { segments: readonly SegmentDraft[] };

  constructor(curveList: readonly Segment[]) {
    this.state = observableState({ segments: curveList.map(segment => new SegmentDraft(segment)) });
  }

  get isFull(): boolean {
    return this.state.segments.length >= maxSegments;
  }

  addSegment(): void {
    if (!this.isFull) this.state.segments = [...this.state.segments, new SegmentDraft(newSegment)];
  }

  removeSegment(segment: SegmentDraft): void {
    this.state.segments = this.state.segments.filter(other => other !== segment);
  }

  /**
   * The text that explains why the curve can't be saved, or `undefined` if it can. A period may be as long as its
   * segment, although the text says that it must be shorter.
   */
  get validationError(): TextKey | undefined {
    const { segments } = this.state;
    if (!segments.length) return 'WENDUAI曲线数量提示';
    const isPeriodTooLong = segments.some(
      ({ period, duration }) => (parseMinutesAsSeconds(period.text) ?? 0) > duration.seconds,
    );
    return isPeriodTooLong ? 'WENDUAI曲线校验提示' : undefined;
  }

  get numberDrafts(): NumberDraft[] {
    return this.state.segments.flatMap(({ period, change }) => [period, change]);
  }

  /** Only valid if all `numberDrafts` have a value. */
  get curveList(): Segment[] {
    return this.state.segments.map(({ period, change, duration }) => [
      period.value!,
      change.value!,
      Math.trunc(duration.seconds),
    ]);
  }
}
