/**
 * How long the broker is left in peace between two connections. Every screen wants to be back at once, and a broker that
 * throws each phone out again would have that from all of them. A line that has brought something was a good one, however
 * short: whoever walks through a house with bad Wi-Fi waits for nothing.
 */
import { runAfter } from '../../platform/timers';

const [minDelay, maxDelay] = [1000, 60_000];
/** A line that stood for so many ms was a good one, though nobody had anything to say. */
const stableAfter = 10_000;
/** Not even for somebody who waits are two attempts closer together. */
const minAttemptInterval = 1000;

/** Never by the phone's clock, which may be set. */
const now = () => performance.now();

export class ReconnectDelay {
  private connection: { connectedAt: number; hasReceivedData: boolean } | undefined;
  /** What bad lines in a row have earned, in ms. */
  private delay = 0;
  private lastAttemptAt = -Infinity;
  /** When the next attempt may begin. */
  private nextAttemptAt = -Infinity;
  private endWait = (): void => undefined;

  onConnected(): void {
    this.connection = { connectedAt: now(), hasReceivedData: false };
  }

  onMessage(): void {
    if (this.connection) this.connection.hasReceivedData = true;
  }

  private onDisconnected(): void {
    if (!this.connection) return;
    const { connectedAt, hasReceivedData } = this.connection;
    this.connection = undefined;
    this.delay =
      hasReceivedData || now() - connectedAt >= stableAfter
        ? 0
        : Math.min(Math.max(this.delay * 2, minDelay), maxDelay);
    this.nextAttemptAt = now() + this.delay;
  }

  /** Before each attempt. */
  async wait(): Promise<void> {
    this.onDisconnected();
    while (now() < this.nextAttemptAt) {
      let stopTimer: (() => void) | undefined;
      await new Promise<void>(resolve => {
        this.endWait = resolve;
        stopTimer = runAfter(Math.ceil(this.nextAttemptAt - now()), resolve);
      });
      stopTimer?.();
    }
    this.lastAttemptAt = now();
  }

  /** Only while the line is down: somebody waits for the next one. */
  skip(): void {
    this.onDisconnected();
    this.nextAttemptAt = Math.min(this.nextAttemptAt, this.lastAttemptAt + minAttemptInterval);
    this.endWait();
  }

  /** Another network has done nothing to earn a rest. */
  reset(): void {
    this.connection = undefined;
    this.delay = 0;
    this.nextAttemptAt = -Infinity;
    this.endWait();
  }
}
