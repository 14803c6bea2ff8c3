/** Asks an address again and again until it answers. */
import { runAfter } from '../../platform/timers';

/** In ms: from a failure to the next attempt, and for one attempt. */
const [retryDelay, attemptTimeout] = [3000, 5000];

/** Gives a function that ends it. */
export function waitForNetwork(url: string, onConnected: () => void): () => void {
  let stop: () => void;
  const attempt = () => {
    const abortController = new AbortController();
    const endAttempt = (nextStep: () => void) => {
      // Whatever comes after the first end of an attempt is late.
      if (abortController.signal.aborted) return;
      stop();
      nextStep();
    };
    const retryLater = () => void (stop = runAfter(retryDelay, attempt));
    const stopTimeout = runAfter(attemptTimeout, () => endAttempt(retryLater));
    stop = () => {
      stopTimeout();
      // A phone asks only so many things at a time.
      abortController.abort();
    };
    // Past the cache: a browser lets a request wait behind an identical one that hangs.
    fetch(url, { cache: 'no-store', signal: abortController.signal }).then(
      answer => endAttempt(answer.ok ? onConnected : retryLater),
      () => endAttempt(retryLater),
    );
  };
  attempt();
  return () => stop();
}
