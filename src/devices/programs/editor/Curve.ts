/** The segments of a curve while it is edited. */
import { observableState } from '../../../navigation/Screen';
import type { TextKey } from '../../../shell/i18n';
import type { Segment } from '../kinds/program';
import { Entry } from '../numbers/Entry';
import { curveChange, toMinutes, toSeconds, stepPeriod, parseWholePart } from '../numbers/rules';

export const maxSegments = 5;

let lastKey = 0;
const parseCount = (text: string) => Math.max(0, parseWholePart(text) ?? 0);

export class SegmentDraft {
  readonly key = ++lastKey;
  readonly period: Entry;
  readonly change: Entry;
  readonly duration: { seconds: number };

  constructor([period, change, duration]: Segment) {
    this.period = new Entry(period, () => stepPeriod);
    this.change = new Entry(change, () => curveChange);
    this.duration = observableState({ seconds: Number.isFinite(duration) ? duration : 0 });
  }

  get hours(): number {
    return Math.floor(this.duration.seconds / 3600);
  }
  get minutes(): string | undefined {
    return toMinutes(this.duration.seconds % 3600);
  }

  typeHours(text: string): void {
    this.duration.seconds = parseCount(text) * 3600 + (this.duration.seconds % 3600);
  }
  typeMinutes(text: string): void {
    this.duration.seconds = this.hours * 3600 + parseCount(text) * 60;
  }
}

export class Curve {
  readonly state: { segments: readonly SegmentDraft[] };

  constructor(curveList: readonly Segment[]) {
    this.state = observableState({ segments: curveList.map(segment => new SegmentDraft(segment)) });
  }

  get isFull(): boolean {
    return this.state.segments.length >= maxSegments;
  }

  add(): void {
    if (!this.isFull) this.state.segments = [...this.state.segments, new SegmentDraft([60, 1, 60])];
  }

  remove(segment: SegmentDraft): void {
    this.state.segments = this.state.segments.filter(other => other !== segment);
  }

  /** Why it can't be saved. A period may be as long as its segment, whatever the text says. */
  get validationError(): TextKey | undefined {
    const { segments } = this.state;
    if (!segments.length) return 'WENDUAI曲线数量提示';
    const tooSlow = segments.some(({ period, duration }) => (toSeconds(period.text) ?? 0) > duration.seconds);
    return tooSlow ? 'WENDUAI曲线校验提示' : undefined;
  }

  get entries(): Entry[] {
    return this.state.segments.flatMap(({ period, change }) => [period, change]);
  }

  /** For when all its entries have their numbers. */
  get curveList(): Segment[] {
    return this.state.segments.map(({ period, change, duration }) => [
      period.value!,
      change.value!,
      Math.trunc(duration.seconds),
    ]);
  }
}
