/**
 * One question of a page to the back end, or to the log in the cloud. It stays asked until it is told: a phone in a gap of the
 * coverage loses the first answers, and a page that then took them for empty ones would lie until it is opened anew.
 */
import { stopwatch } from '../platform/timers';

/** In ms: how long an answer may take before the page says that it is missing. */
const answerTimeout = 10_000;
/** In ms, from one loss to the next question, and twice as long after each further one. */
const [minPause, maxPause] = [1000, 30_000];

/** Hears of a missing answer, and for how many ms it has been asked for. */
export type OnMissingAnswer = (elapsedMs: number) => void;

/** The page: what is awaited here ends with it. */
interface ScreenLike {
  listen(name: 'mqttChongLian', listener: () => void): unknown;
  runAfter(ms: number, callback: () => void): () => void;
  timeout(ms: number, onTimeout: () => void): () => void;
}

export class RetriedRequest<Answer extends object> {
  private readonly callers: {
    resolve: (answer: Answer) => void;
    onMissingAnswer?: OnMissingAnswer;
    elapsed: () => number;
  }[] = [];
  /** What was asked before this tells nothing: it may be older than the change after which the page asks. */
  private newestRequest = {};
  private missingAnswerCount = 0;
  private hasAnswered = false;
  private elapsedSinceRequest = () => 0;
  private cancelTimer?: () => void;

  constructor(
    private readonly page: ScreenLike,
    private readonly request: (mayAlert: boolean) => Promise<Answer | undefined>,
  ) {
    // One that has gone out on a line that was dead by then hangs.
    page.listen(
      'mqttChongLian',
      () => this.elapsedSinceRequest() > minPause && this.callers.length && void this.send(),
    );
  }

  /** All who wait get the answer to the newest question. */
  load(onMissingAnswer?: OnMissingAnswer): Promise<Answer> {
    this.newestRequest = {};
    this.missingAnswerCount = 0;
    return new Promise(resolve => {
      this.callers.push({ resolve, onMissingAnswer, elapsed: stopwatch() });
      void this.send();
    });
  }

  private async send(): Promise<void> {
    const { newestRequest } = this;
    this.elapsedSinceRequest = stopwatch();
    this.cancelTimer?.();
    const cancelTimer = (this.cancelTimer = this.page.timeout(answerTimeout, () => this.retryLater()));
    // An alert comes once. What was told before may be lost once without a word.
    const answer = await this.request(this.missingAnswerCount === Number(this.hasAnswered));
    if (newestRequest !== this.newestRequest || !this.callers.length) return;
    // One that counts as lost already is no further loss.
    if (!answer) return cancelTimer === this.cancelTimer ? this.retryLater() : undefined;
    this.cancelTimer?.();
    this.hasAnswered = true;
    for (const { resolve } of this.callers.splice(0)) resolve(answer);
  }

  private retryLater(): void {
    const pause = Math.min(minPause * 2 ** this.missingAnswerCount++, maxPause);
    this.cancelTimer?.();
    this.cancelTimer = this.page.runAfter(pause, () => void this.send());
    for (const { onMissingAnswer, elapsed } of this.callers) onMissingAnswer?.(elapsed());
  }
}
