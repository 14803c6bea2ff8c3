/**
 * Reads a record whose answers name neither it nor who has asked, while every phone hears what any of them has asked for. So an
 * answer counts only after an own question. If another one comes soon after it, nobody knows which was meant: the record is not
 * read, and is asked for again after a moment that differs too, or two phones would go on for ever. Then what came both times
 * is the answer, however busy the other phone is.
 */
import { type Screen, watched } from '../../../navigation/Screen';
import { ifLost } from '../../../shell/links/early';
import type { ConnType } from '../../../shell/links/lanLink';

/** In ms: nobody waits longer for an answer. */
const answerTakes = 5000;
/** So long after an answer another one may turn out to be the right one. */
const doubtTakes = 3000;
/** After the last answer, where none was the right one. */
const lateOnesTake = 500;

export class OwnAnswers {
  readonly state = watched({ isRead: false });
  /** Since the last question: all that may be its answer. */
  private candidates: readonly string[] = [];
  private fits?: (answer: string) => boolean;
  /** Stands for the record that is meant. */
  private subject: object = this;
  /** What the own texts were about that have no answer yet, in the order in which they have left. */
  private unanswered: readonly object[] = [];
  /** Nothing while no answer is meant for this page. */
  private stopListening?: () => void;
  /** A device may answer on two: the first counts. */
  private way?: ConnType;

  constructor(
    private readonly screen: Screen,
    /** Sends the question, with `send`. */
    private readonly ask: () => void,
  ) {}

  /** Asks until the record is there. */
  read(subject?: object): void {
    this.state.isRead = false;
    this.expect(subject);
    this.ask();
  }

  /** After a write it is known which answer `fits`. */
  expect(subject = this.subject, fits?: (answer: string) => boolean): void {
    Object.assign(this, { subject, fits, candidates: [] });
    this.listen(answerTakes);
  }

  /** A text that will be answered. */
  send(text: () => void): void {
    this.unanswered = [...this.unanswered, this.subject];
    ifLost(() => (this.unanswered = []), text);
  }

  private listen(ms: number): void {
    this.stopListening?.();
    this.stopListening = this.screen.limit(ms, () => {
      const { candidates } = this;
      this.stopListening = this.way = undefined;
      this.unanswered = [];
      if (candidates.length === 1) return;
      this.read();
      if (candidates.length) this.fits = answer => candidates.includes(answer);
    });
  }

  /** Whether the page shows it. */
  isOwn(answer: string, way: ConnType): boolean {
    if (!this.stopListening || way !== (this.way ??= way)) return false;
    const [about = this.subject, ...unanswered] = this.unanswered;
    this.unanswered = unanswered;
    const isNew = about === this.subject && !this.candidates.includes(answer) && (this.fits?.(answer) ?? true);
    if (isNew) this.candidates = [...this.candidates, answer];
    const { length } = this.candidates;
    this.state.isRead = length === 1;
    if (!length) this.listen((unanswered.length ? doubtTakes : lateOnesTake) * (1 + Math.random()));
    // Others may come without end.
    else if (isNew && length < 3) this.listen(doubtTakes * (length === 1 ? 1 : 1 + Math.random()));
    return length === 1 && this.candidates.includes(answer);
  }
}
