/**
 * Reads a record whose answers name neither it nor who has asked, while every phone hears what any of them has asked for. So an
 * answer counts only after an own question. If another one comes soon after it, nobody knows which was meant: the record is not
 * read, and is asked for again after a moment that differs too, or two phones would go on for ever. Then what came both times
 * is the answer, however busy the other phone is.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimistic';
import type { ConnType } from '../../../shell/links/LanLink';

/** In ms: nobody waits longer for an answer. */
const answerTimeout = 5000;
/** So long after an answer another one may turn out to be the right one. */
const ambiguityTimeout = 3000;
/** After the last answer, where none was the right one. */
const lateReplyTimeout = 500;

export class ReplyMatcher {
  readonly state = observableState({ isRead: false });
  /** Since the last question: all that may be its answer. */
  private candidates: readonly string[] = [];
  private isExpected?: (answer: string) => boolean;
  /** Stands for the record that is meant. */
  private subject: object = this;
  /** What the own texts were about that have no answer yet, in the order in which they have left. */
  private unanswered: readonly object[] = [];
  /** Nothing while no answer is meant for this page. */
  private stopListening?: () => void;
  /** A device may answer on two: the first counts. */
  private transport?: ConnType;

  constructor(
    private readonly screen: Screen,
    /** Sends the question, with `send`. */
    private readonly query: () => void,
  ) {}

  /** Asks until the record is there. */
  read(subject?: object): void {
    this.state.isRead = false;
    this.expectReply(subject);
    this.query();
  }

  /** After a write it is known which answer `fits`. */
  expectReply(subject = this.subject, isExpected?: (answer: string) => boolean): void {
    Object.assign(this, { subject, isExpected, candidates: [] });
    this.listen(answerTimeout);
  }

  /** A text that will be answered. */
  send(sendText: () => void): void {
    this.unanswered = [...this.unanswered, this.subject];
    rollBackIfLost(() => (this.unanswered = []), sendText);
  }

  private listen(ms: number): void {
    this.stopListening?.();
    this.stopListening = this.screen.timeout(ms, () => {
      const { candidates } = this;
      this.stopListening = this.transport = undefined;
      this.unanswered = [];
      if (candidates.length === 1) return;
      this.read();
      if (candidates.length) this.isExpected = answer => candidates.includes(answer);
    });
  }

  /** Whether the page shows it. */
  acceptAnswer(answer: string, transport: ConnType): boolean {
    if (!this.stopListening || transport !== (this.transport ??= transport)) return false;
    const [answeredSubject = this.subject, ...unanswered] = this.unanswered;
    this.unanswered = unanswered;
    const isNew =
      answeredSubject === this.subject && !this.candidates.includes(answer) && (this.isExpected?.(answer) ?? true);
    if (isNew) this.candidates = [...this.candidates, answer];
    const { length } = this.candidates;
    this.state.isRead = length === 1;
    if (!length) this.listen((unanswered.length ? ambiguityTimeout : lateReplyTimeout) * (1 + Math.random()));
    // Others may come without end.
    else if (isNew && length < 3) this.listen(ambiguityTimeout * (length === 1 ? 1 : 1 + Math.random()));
    return length === 1 && this.candidates.includes(answer);
  }
}
