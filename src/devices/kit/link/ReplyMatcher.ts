/**
 * Finds the right reply to a query for a record. This is hard because the replies don't say which record they contain,
 * and because every phone also receives the replies to the queries of other phones.
 *
 * A reply counts only after a query from this phone. If a different reply follows soon, either could be the right one.
 * Then the record counts as unknown, and the query is repeated. The delay is random, because two phones could otherwise
 * disturb each other forever. A reply that arrives both times is the right one.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import type { ConnType } from '../../../shell/links/LanLink';

/** How long to wait for a reply before the query is repeated, in ms. */
const replyTimeout = 5000;
/** How long after the first reply a different one could still be the right one, in ms. */
const ambiguityTimeout = 3000;
/** How long to wait for the right record once all messages were answered, in ms. Then the query is repeated. */
const lateReplyTimeout = 500;

/** Returns up to twice the time, so that two phones don't repeat their queries at the same moment again and again. */
const extendRandomly = (ms: number): number => ms * (1 + Math.random());

export class ReplyMatcher {
  readonly state = observableState({ isRecordKnown: false });
  /** The different replies since the last query. */
  private candidates: readonly string[] = [];
  private isExpected?: (reply: string) => boolean;
  /** Stands for the record that is needed now. */
  private subject: object = this;
  /** The subject of each message that has no reply yet, in the order of sending. */
  private pendingSubjects: readonly object[] = [];
  /** `undefined` while no reply is expected. */
  private stopListening?: () => void;
  /** The transport of the first reply. The device may send the same reply over a second one. */
  private transport?: ConnType;

  constructor(
    private readonly screen: Screen,
    /** Sends the query with `sendExpectingReply`. */
    private readonly query: () => void,
  ) {}

  /** Repeats the query until the record is known. Pass a new `subject` to get another record than before. */
  queryUntilAnswered(subject?: object): void {
    this.state.isRecordKnown = false;
    this.expectReply(subject);
    this.query();
  }

  /** Queries the record again, but keeps showing it until the reply. Use this after a reconnect. */
  refresh(): void {
    this.expectReply();
    this.query();
  }

  /** Starts to match replies. After a write, the content is known, so `isExpected` can recognise the right reply. */
  expectReply(subject = this.subject, isExpected?: (reply: string) => boolean): void {
    this.subject = subject;
    this.isExpected = isExpected;
    this.candidates = [];
    this.listenForReplies(replyTimeout);
  }

  /** Call `send` through this method if the device replies to the message. */
  sendExpectingReply(send: () => void): void {
    this.pendingSubjects = [...this.pendingSubjects, this.subject];
    rollBackIfLost({ send, onLost: () => (this.pendingSubjects = []) });
  }

  private listenForReplies(ms: number): void {
    this.stopListening?.();
    this.stopListening = this.screen.startTimeout(ms, () => {
      const { candidates } = this;
      this.stopListening = undefined;
      this.transport = undefined;
      this.pendingSubjects = [];
      if (candidates.length === 1) return;
      this.queryUntilAnswered();
      if (candidates.length) this.isExpected = reply => candidates.includes(reply);
    });
  }

  /** Call this for each reply. Returns whether the screen should show it. */
  acceptReply(reply: string, transport: ConnType): boolean {
    if (!this.stopListening) return false;
    this.transport ??= transport;
    if (transport !== this.transport) return false;

    const [repliedSubject = this.subject, ...pendingSubjects] = this.pendingSubjects;
    this.pendingSubjects = pendingSubjects;
    const isForThisRecord = repliedSubject === this.subject;
    const isRepeated = this.candidates.includes(reply);
    const isNewCandidate = isForThisRecord && !isRepeated && (!this.isExpected || this.isExpected(reply));
    if (isNewCandidate) this.candidates = [...this.candidates, reply];

    const candidateCount = this.candidates.length;
    this.state.isRecordKnown = candidateCount === 1;
    if (candidateCount === 0) {
      const timeout = pendingSubjects.length > 0 ? ambiguityTimeout : lateReplyTimeout;
      this.listenForReplies(extendRandomly(timeout));
    }
    // Other phones could cause new replies all the time, so only the first two extend the wait.
    if (isNewCandidate && candidateCount === 1) this.listenForReplies(ambiguityTimeout);
    if (isNewCandidate && candidateCount === 2) this.listenForReplies(extendRandomly(ambiguityTimeout));
    return candidateCount === 1 && this.candidates.includes(reply);
  }
}
