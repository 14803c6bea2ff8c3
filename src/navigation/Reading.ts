/**
 * One question of a page to the back end, or to the log in the cloud. It stays asked until it is told: a phone in a gap of the
 * coverage loses the first answers, and a page that then took them for empty ones would lie until it is opened anew.
 */
import { stopwatch } from '../platform/waiting';

/** In ms: how long an answer may take before the page says that it is missing. */
const answerTakes = 10_000;
/** In ms, from one loss to the next question, and twice as long after each further one. */
const [leastPause, mostPause] = [1000, 30_000];

/** Hears of a missing answer, and for how many ms it has been asked for. */
export type Lost = (age: number) => void;

/** The page: what is awaited here ends with it. */
interface Owner {
  listen(name: 'mqttChongLian', act: () => void): unknown;
  later(ms: number, act: () => void): () => void;
  limit(ms: number, giveUp: () => void): () => void;
}

export class Reading<Answer extends object> {
  private readonly readers: { told: (answer: Answer) => void; lost?: Lost; age: () => number }[] = [];
  /** What was asked before this tells nothing: it may be older than the change after which the page asks. */
  private turn = {};
  private losses = 0;
  private isTold = false;
  private age = () => 0;
  private stopWaiting?: () => void;

  constructor(
    private readonly page: Owner,
    private readonly request: (alerts: boolean) => Promise<Answer | undefined>,
  ) {
    // One that has gone out on a line that was dead by then hangs.
    page.listen('mqttChongLian', () => this.age() > leastPause && this.readers.length && void this.put());
  }

  /** All who wait get the answer to the newest question. */
  ask(lost?: Lost): Promise<Answer> {
    this.turn = {};
    this.losses = 0;
    return new Promise(told => {
      this.readers.push({ told, lost, age: stopwatch() });
      void this.put();
    });
  }

  private async put(): Promise<void> {
    const { turn } = this;
    this.age = stopwatch();
    this.stopWaiting?.();
    const stopWaiting = (this.stopWaiting = this.page.limit(answerTakes, () => this.lose()));
    // An alert comes once. What was told before may be lost once without a word.
    const answer = await this.request(this.losses === Number(this.isTold));
    if (turn !== this.turn || !this.readers.length) return;
    // One that counts as lost already is no further loss.
    if (!answer) return stopWaiting === this.stopWaiting ? this.lose() : undefined;
    this.stopWaiting?.();
    this.isTold = true;
    for (const { told } of this.readers.splice(0)) told(answer);
  }

  private lose(): void {
    const pause = Math.min(leastPause * 2 ** this.losses++, mostPause);
    this.stopWaiting?.();
    this.stopWaiting = this.page.later(pause, () => void this.put());
    for (const { lost, age } of this.readers) lost?.(age());
  }
}
