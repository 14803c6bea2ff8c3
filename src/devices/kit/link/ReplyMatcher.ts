/**
 * Finds the right reply to a query for a record. Replies don't say which record they contain, and every phone also
 * receives the replies to the queries of other phones.
 *
 * A reply only counts after a query from this phone. If a different reply follows soon, either of them could be the
 * right one. The record is then unknown, and the query is repeated after a random delay, because two phones could
 * otherwise disturb each other forever. A reply that arrives after both queries is the right one.
 */
import { type Screen, observableState } from '../../../navigation/Screen';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import type { ConnType } from '../../../shell/links/LanLink';

/** How long to wait for a reply before the query is repeated, in ms. */
const replyTimeout = 5000;
/** How long to wait for a different reply after the first one, in ms. Both could be the right one. */
const ambiguityTimeout = 3000;
/** How long to wait for the right record when each message has a reply, in ms. Then the query is repeated. */
const lateReplyTimeout = 500;

/** Extends a time by up to 100 %, so that two phones don't repeat their queries at the same moment again and again. */
const extendRandomly = (ms: number): number => ms * (1 + Math.random());

interface ExpectedReply {
  /**
   * Set if the screen needs another record than before, or if it is about to write new values. Replies to earlier
   * messages then don't count.
   */
  isNewRecord?: true;
  /** Returns whether a reply can be the right one, if the screen knows what the record should contain. */
  isExpected?: (reply: string) => boolean;
}

export class ReplyMatcher {
  readonly state = observableState({ isRecordKnown: false });
  /** The different replies since the last query. Each of them could be the right one. */
  private candidates: readonly string[] = [];
  /** Returns whether a reply can be the right one. Without this function, every reply can. */
  private isExpected?: (reply: string) => boolean;
  /** The number of the record that the screen needs now. Increases with each new record. */
  private recordNumber = 0;
  /**
   * The value of `recordNumber` for each message that has no reply yet, in the order in which the messages were sent.
   */
  private pendingRecordNumbers: readonly number[] = [];
  /** Cancels the timeout for replies. `undefined` while no reply is expected. */
  private stopListening?: () => void;
  /**
   * The transport of the first reply. Replies over other transports are ignored, because a device may send each reply
   * twice.
   */
  private transport?: ConnType;

  constructor(
    private readonly screen: Screen,
    /** Sends the query with `sendExpectingReply`. */
    private readonly query: () => void,
  ) {}

  /** Sends the query, and repeats it until the record is known. */
  queryUntilAnswered(expectedReply?: Pick<ExpectedReply, 'isNewRecord'>): void {
    this.state.isRecordKnown = false;
    this.expectReply(expectedReply);
    this.query();
  }

  /** Queries the record again. Until the reply, the record still counts as known. Use this after a reconnect. */
  refresh(): void {
    this.expectReply();
    this.query();
  }

  /** Starts to wait for a reply. */
  expectReply({ isNewRecord, isExpected }: ExpectedReply = {}): void {
    if (isNewRecord) this.recordNumber++;
    this.isExpected = isExpected;
    this.candidates = [];
    this.listenForReplies(replyTimeout);
  }

  /**
   * Runs `send`. Send each message to which the device replies through this method, so that replies can be assigned to
   * messages.
   */
  sendExpectingReply(send: () => void): void {
    this.pendingRecordNumbers = [...this.pendingRecordNumbers, this.recordNumber];
    rollBackIfLost({ send, onLost: () => (this.pendingRecordNumbers = []) });
  }

  /** Accepts replies for a time. If the right reply isn't known by then, repeats the query. */
  private listenForReplies(ms: number): void {
    this.stopListening?.();
    this.stopListening = this.screen.startTimeout(ms, () => {
      const { candidates } = this;
      this.stopListening = undefined;
      this.transport = undefined;
      this.pendingRecordNumbers = [];
      const isAnswered = candidates.length === 1;
      if (isAnswered) return;
      this.queryUntilAnswered();
      // Only a reply that has arrived before can be the right one.
      if (candidates.length) this.isExpected = reply => candidates.includes(reply);
    });
  }

  /** Call this for each reply. Returns whether the screen should show it. */
  acceptReply(reply: string, transport: ConnType): boolean {
    if (!this.stopListening) return false;
    this.transport ??= transport;
    if (transport !== this.transport) return false;

    // Replies arrive in the order of the messages.
    const [repliedRecordNumber = this.recordNumber, ...pendingRecordNumbers] = this.pendingRecordNumbers;
    this.pendingRecordNumbers = pendingRecordNumbers;
    const isForThisRecord = repliedRecordNumber === this.recordNumber;
    const isRepeated = this.candidates.includes(reply);
    const isNewCandidate = isForThisRecord && !isRepeated && (!this.isExpected || this.isExpected(reply));
    if (isNewCandidate) this.candidates = [...this.candidates, reply];

    const candidateCount = this.candidates.length;
    this.state.isRecordKnown = candidateCount === 1;
    if (candidateCount === 0) {
      // The right reply may still arrive. Repeat the query sooner if no other message waits for its reply.
      const timeout = pendingRecordNumbers.length > 0 ? ambiguityTimeout : lateReplyTimeout;
      this.listenForReplies(extendRandomly(timeout));
    }
    // Only the first two different replies extend the timeout, because other phones could cause new replies all the
    // time.
    if (isNewCandidate && candidateCount === 1) this.listenForReplies(ambiguityTimeout);
    if (isNewCandidate && candidateCount === 2) this.listenForReplies(extendRandomly(ambiguityTimeout));
    return candidateCount === 1 && this.candidates.includes(reply);
  }
}
