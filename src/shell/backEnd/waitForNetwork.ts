import { runAfter } from '../../platform/timers';

/** The pause after a failed attempt, in ms. */
const retryDelay = 3000;
/** How long the URL may take to respond, in ms. */
const attemptTimeout = 5000;

/** Requests a URL repeatedly until it responds. Returns a function that stops it. */
export function waitForNetwork(url: string, onConnected: () => void): () => void {
  /** Stops the current attempt, or the pause before the next one. */
  let stop: () => void;
  const attempt = () => {
    const abortController = new AbortController();
    const endAttempt = (nextStep: () => void) => {
      // A response and the timeout can both end an attempt. Only the first one counts.
      if (abortController.signal.aborted) return;
      stop();
      nextStep();
    };
    const retryLater = () => {
      stop = runAfter(retryDelay, attempt);
    };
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
