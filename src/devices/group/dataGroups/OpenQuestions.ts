/**
 * A data group comes back without the name of its slave, and in another slave's units its numbers may set ten times the
 * current. This tells by the order of the questions whether an answer can only be in the units that the form shows.
 */
import type { ConnType } from '../../../shell/links/lanLink';
import type { GroupRecord } from '../../kit/dataGroups/groupRecord';
import { sameUnits, type Units } from '../units';

/** When nothing was asked or answered for so long, what is still open has been lost. */
export const lostAfter = 3000;

export interface Question {
  /** Of the slave that is read or written. */
  units: Units;
  written?: GroupRecord;
}

export class OpenQuestions {
  /** In the order of their texts. */
  private questions: Question[] = [];
  /** Counted for each way, since a master may answer on both. */
  private answers: Partial<Record<ConnType, number>> = {};
  private lastAt = -Infinity;

  asked(question: Question): void {
    if (performance.now() - this.lastAt >= lostAfter) [this.questions, this.answers] = [[], {}];
    this.lastAt = performance.now();
    this.questions.push(question);
  }

  answeredIn(units: Units, record: readonly unknown[], way: ConnType): boolean {
    const next = this.answers[way] ?? 0;
    this.answers[way] = Math.min(next + 1, this.questions.length);
    this.lastAt = performance.now();
    const isOwn = (question: Question) => sameUnits(question.units, units);
    // The echo of a write is known by its numbers, also where it comes twice or out of turn.
    const echoed = this.questions.filter(({ written }) => written?.join() === record.join());
    if (echoed.length && !echoed.some(isOwn)) return false;
    // Earlier answers may be missing, so this one belongs to the next question or to any behind it.
    return this.questions.slice(next).every(isOwn);
  }
}
