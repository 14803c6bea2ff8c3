/**
 * Delays new attempts to connect to the broker after bad connections. Without a delay, all phones would reconnect
 * immediately, and flood a broker that closes every connection at once.
 *
 * A connection was good if it delivered a message or lasted ten seconds. After a good connection there is no delay, so
 * a user who walks through a house with bad Wi-Fi doesn't have to wait.
 */
import { runAfter } from '../../platform/timers';

/** The delay after the first bad connection, in ms. */
const minDelay = 1000;
/** The longest delay after many bad connections in a row, in ms. */
const maxDelay = 60_000;
/** The time after which a connection counts as good even if it delivered no message, in ms. */
const minStableTime = 10_000;
/** The shortest time between two attempts, in ms. Applies even if the user is waiting for the connection. */
const minAttemptInterval = 1000;

/**
 * Returns the current time for measuring durations, in ms. Not `Date.now()`, because the user may change the phone's
 * clock.
 */
const now = () => performance.now();

export class ReconnectDelay {
  private connection: { connectedAt: number; hasReceivedData: boolean } | undefined;
  /** The delay before the next attempt, in ms. Doubles with each bad connection in a row. */
  private delay = 0;
  private lastAttemptAt = -Infinity;
  /** The earliest time for the next attempt, as returned by `now()`. */
  private nextAttemptAt = -Infinity;
  /** Makes `waitForNextAttempt` check the time again, because `nextAttemptAt` has changed. */
  private endWait = (): void => undefined;

  recordConnection(): void {
    this.connection = { connectedAt: now(), hasReceivedData: false };
  }

  recordMessage(): void {
    if (this.connection) this.connection.hasReceivedData = true;
  }

  /** Sets the delay according to the last connection. Does nothing if this was already done. */
  private updateDelay(): void {
    if (!this.connection) return;
    const { connectedAt, hasReceivedData } = this.connection;
    this.connection = undefined;
    const wasGood = hasReceivedData || now() - connectedAt >= minStableTime;
    const doubledDelay = Math.min(Math.max(this.delay * 2, minDelay), maxDelay);
    this.delay = wasGood ? 0 : doubledDelay;
    this.nextAttemptAt = now() + this.delay;
  }

  /** Call this before each attempt to connect. */
  async waitForNextAttempt(): Promise<void> {
    this.updateDelay();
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

  /**
   * Ends the delay because the user is waiting for the connection. Two attempts still start at least a second apart.
   * Call this only while disconnected.
   */
  skip(): void {
    this.updateDelay();
    this.nextAttemptAt = Math.min(this.nextAttemptAt, this.lastAttemptAt + minAttemptInterval);
    this.endWait();
  }

  /** Ends the delay, for example after a change of network: connections may be better on the new network. */
  reset(): void {
    this.connection = undefined;
    this.delay = 0;
    this.nextAttemptAt = -Infinity;
    this.endWait();
  }
}
