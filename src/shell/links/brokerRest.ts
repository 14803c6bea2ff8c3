/**
 * How long the broker is left in peace between two connections. Every screen wants to be back at once, and a broker that
 * throws each phone out again would have that from all of them. A line that has brought something was a good one, however
 * short: whoever walks through a house with bad Wi-Fi waits for nothing.
 */
import { later } from '../../platform/waiting';

const [shortest, longest] = [1000, 60_000];
/** A line that stood for so many ms was a good one, though nobody had anything to say. */
const standing = 10_000;
/** Not even for somebody who waits are two attempts closer together. */
const leastApart = 1000;

/** Never by the phone's clock, which may be set. */
const now = () => performance.now();

export class BrokerRest {
  private line: { upAt: number; isGood: boolean } | undefined;
  /** What bad lines in a row have earned, in ms. */
  private earned = 0;
  private lastAttempt = -Infinity;
  /** When the next attempt may begin. */
  private endsAt = -Infinity;
  private wake = (): void => undefined;

  lineIsUp(): void {
    this.line = { upAt: now(), isGood: false };
  }

  lineIsGood(): void {
    if (this.line) this.line.isGood = true;
  }

  private lineIsDown(): void {
    if (!this.line) return;
    const { upAt, isGood } = this.line;
    this.line = undefined;
    this.earned = isGood || now() - upAt >= standing ? 0 : Math.min(Math.max(this.earned * 2, shortest), longest);
    this.endsAt = now() + this.earned;
  }

  /** Before each attempt. */
  async isOver(): Promise<void> {
    this.lineIsDown();
    while (now() < this.endsAt) {
      let stopTimer: (() => void) | undefined;
      await new Promise<void>(resolve => {
        this.wake = resolve;
        stopTimer = later(Math.ceil(this.endsAt - now()), resolve);
      });
      stopTimer?.();
    }
    this.lastAttempt = now();
  }

  /** Only while the line is down: somebody waits for the next one. */
  hurry(): void {
    this.lineIsDown();
    this.endsAt = Math.min(this.endsAt, this.lastAttempt + leastApart);
    this.wake();
  }

  /** Another network has done nothing to earn a rest. */
  forget(): void {
    this.line = undefined;
    this.earned = 0;
    this.endsAt = -Infinity;
    this.wake();
  }
}
