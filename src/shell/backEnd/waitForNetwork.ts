import { runAfter } from '../../platform/timers';

/** In ms: the pause after a failed attempt, and the timeout of an attempt. */
const [retryDelay, attemptTimeout] = [3000, 5000];

/** Requests a URL repeatedly until it responds. Returns a function that stops it. */
export function waitForNetwork(url: string, onConnected: () => void): () => void {
  let stop: () => void;
  const attempt = () => {
    const abortController = new AbortController();
    const endAttempt = (nextStep: () => void) => {
      // The attempt has already ended, by a response or by its timeout.
      if (abortController.signal.aborted) return;
      stop();
      nextStep();
    };
    const retryLater = () => void (stop = runAfter(retryDelay, attempt));
    const stopTimeout = runAfter(attemptTimeout, () => endAttempt(retryLater));
    stop = () => {
      stopTimeout();
      // Free the connection: a phone has only a few for each server.
      abortController.abort();
    };
    // Bypass the cache. Otherwise a browser delays the request until an identical one has ended.
    fetch(url, { cache: 'no-store', signal: abortController.signal }).then(
      answer => endAttempt(answer.ok ? onConnected : retryLater),
      () => endAttempt(retryLater),
    );
  };
  attempt();
  return () => stop();
}
