/** Asks an address again and again until it answers. */
import { later } from '../../platform/waiting';

export interface NetworkWait {
  url: string;
  /** ms from a failure to the next attempt. */
  interval?: number;
  /** 0 has no limit. */
  maxAttempts?: number;
  /** ms for one attempt. */
  timeout?: number;
  onSuccess?(): void;
  onGiveUp?(): void;
  onAttempt?(count: number): void;
}

export function waitForNetwork({
  url,
  interval = 3000,
  maxAttempts = 30,
  timeout = 5000,
  onSuccess,
  onGiveUp,
  onAttempt,
}: NetworkWait): { stop(): void } {
  if (!url) throw new Error('waitForNetwork: url is required');
  let stopped = false;
  let stopNext: (() => void) | undefined;

  const attempt = (count: number) => {
    onAttempt?.(count);
    let over = false;
    const stop = new AbortController();
    const end = (reached: boolean) => {
      // Whatever comes after the first end of an attempt is late.
      if (over || stopped) return;
      over = true;
      stopLimit();
      // A phone asks only so many things at a time.
      stop.abort();
      if (reached) {
        stopped = true;
        onSuccess?.();
      } else if (maxAttempts && count >= maxAttempts) {
        stopped = true;
        onGiveUp?.();
      } else stopNext = later(interval, () => attempt(count + 1));
    };
    const stopLimit = later(timeout, () => end(false));
    // Past the cache: a browser lets a request wait behind an identical one that hangs.
    fetch(url, { cache: 'no-store', signal: stop.signal }).then(
      answer => end(answer.ok),
      () => end(false),
    );
  };
  attempt(1);
  return {
    stop() {
      stopped = true;
      stopNext?.();
    },
  };
}
