/**
 * A data group comes back without its number and without the name of a slave, so an answer may be that to an older question:
 * from there Submit would write one group into another, and in another slave's units ten times the current. This tells by the
 * order of the questions which of them an answer may belong to.
 */
import { stopwatch } from '../../../platform/waiting';
import type { ConnType } from '../../../shell/links/lanLink';
import type { GroupRecord } from './groupRecord';

/** When nothing was asked or answered for so long, what is still open has been lost. */
const lostAfter = 10_000;

export interface Question {
  group: number;
  written?: GroupRecord;
  /** The answer's numbers are in the units that the form shows; without it they always are. */
  isReadable?: () => boolean;
}

const isReadable = (question: Question) => question.isReadable?.() ?? true;

export class OpenQuestions<Asked extends Question> {
  /** In the order of their texts. */
  private questions: Asked[] = [];
  /** Counted for each way, since a device may answer on both. */
  private answers: Partial<Record<ConnType, number>> = {};
  /** Since the last text on either side. */
  private silence = () => Infinity;

  asked(question: Asked): void {
    if (this.silence() >= lostAfter) [this.questions, this.answers] = [[], {}];
    this.silence = stopwatch();
    this.questions.push(question);
  }

  answeredBy(record: GroupRecord, way: ConnType): readonly Asked[] {
    const next = this.answers[way] ?? 0;
    this.answers[way] = Math.min(next + 1, this.questions.length);
    this.silence = stopwatch();
    // The echo of a write is known by its numbers, also where it comes twice or out of turn.
    const echoed = this.questions.filter(({ written }) => written?.join() === record.join());
    if (echoed.length && !echoed.some(isReadable)) return echoed;
    // Earlier answers may be missing, so this one belongs to the next question or to any behind it.
    return this.questions.slice(next);
  }
}
