/**
 * Loads data that a screen shows, and repeats the request until there is a response. Phones with bad reception lose
 * requests. Without retries, the screen would stay empty until the user opens it again.
 */
import { startStopwatch } from '../platform/timers';

/** How long a response may take, in ms. A later response counts as missing, but is still accepted. */
const answerTimeout = 10_000;
/**
 * The pause between a missing response and the next request, in ms. It starts with the minimum, and doubles each time.
 */
const [minPause, maxPause] = [1000, 30_000];

/** Runs for each missing response. `elapsedMs` is the time since the call of `load`. */
export type OnMissingAnswer = (elapsedMs: number) => void;

/** The methods of `Screen` that are used here. When the screen closes, the retries end. */
interface ScreenLike {
  listen(name: 'mqttChongLian', listener: () => void): unknown;
  runAfter(ms: number, callback: () => void): () => void;
  startTimeout(ms: number, onTimeout: () => void): () => void;
}

export class RetriedRequest<Answer extends object> {
  private readonly callers: {
    resolve: (answer: Answer) => void;
    onMissingAnswer?: OnMissingAnswer;
    elapsed: () => number;
  }[] = [];
  /**
   * A new object for each call of `load`. Responses to requests from before the latest call are ignored, because they
   * may be older than the change that made the screen load again.
   */
  private latestLoad = {};
  private missingAnswerCount = 0;
  private wasAnsweredBefore = false;
  private elapsedSinceRequest = () => 0;
  private cancelTimer?: () => void;

  constructor(
    private readonly screen: ScreenLike,
    private readonly request: (mayAlert: boolean) => Promise<Answer | undefined>,
  ) {
    // After a reconnect, send the request again, because it may have been lost with the old connection. This isn't
    // necessary if it was sent just now.
    screen.listen('mqttChongLian', () => {
      if (this.elapsedSinceRequest() > minPause && this.callers.length) void this.send();
    });
  }

  /** Sends the request. Its response also resolves earlier calls that are still pending. */
  load(onMissingAnswer?: OnMissingAnswer): Promise<Answer> {
    this.latestLoad = {};
    this.missingAnswerCount = 0;
    return new Promise(resolve => {
      this.callers.push({ resolve, onMissingAnswer, elapsed: startStopwatch() });
      void this.send();
    });
  }

  private async send(): Promise<void> {
    const loadAtStart = this.latestLoad;
    this.elapsedSinceRequest = startStopwatch();
    this.cancelTimer?.();
    const cancelAnswerTimeout = this.screen.startTimeout(answerTimeout, () => this.retryLater());
    this.cancelTimer = cancelAnswerTimeout;
    // Allow only one alert: for the first missing response. After an earlier successful load, the screen still shows
    // the old data, and the alert comes only with the second missing response.
    const mayAlert = this.missingAnswerCount === (this.wasAnsweredBefore ? 1 : 0);
    const answer = await this.request(mayAlert);
    const isOutdated = loadAtStart !== this.latestLoad;
    if (isOutdated || !this.callers.length) return;
    if (!answer) {
      // If `answerTimeout` has passed, `retryLater` has already run and has set another timer.
      const hasTimedOut = this.cancelTimer !== cancelAnswerTimeout;
      if (!hasTimedOut) this.retryLater();
      return;
    }
    this.cancelTimer?.();
    this.wasAnsweredBefore = true;
    for (const { resolve } of this.callers.splice(0)) resolve(answer);
  }

  private retryLater(): void {
    const pause = Math.min(minPause * 2 ** this.missingAnswerCount, maxPause);
    this.missingAnswerCount++;
    this.cancelTimer?.();
    this.cancelTimer = this.screen.runAfter(pause, () => void this.send());
    for (const { onMissingAnswer, elapsed } of this.callers) onMissingAnswer?.(elapsed());
  }
}
