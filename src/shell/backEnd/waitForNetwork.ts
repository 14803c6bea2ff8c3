import { runAfter } from '../../platform/timers';

/** The pause after a failed attempt, in ms. */
const retryDelay = 3000;
/** How long the URL may take to respond, in ms. */
const attemptTimeout = 5000;

/** Requests a URL repeatedly until it responds. Returns a function that stops this. */
export function waitForNetwork(url: string, onConnected: () => void): () => void {
  /** Stops the current attempt, or the pause before the next one. */
  let stop: () => void;
  const startAttempt = () => {
    stop = requestOnce(url, isConnected => {
      if (isConnected) onConnected();
      else stop = runAfter(retryDelay, startAttempt);
    });
  };
  startAttempt();
  return () => stop();
}

/** Calls `onResult` with whether the URL has responded in time. Returns a function that stops the request. */
function requestOnce(url: string, onResult: (isConnected: boolean) => void): () => void {
  const abortController = new AbortController();
  const stop = () => {
    stopTimeout();
    // Free the connection: a phone has only a few for each server.
    abortController.abort();
  };
  const finish = (isConnected: boolean) => {
    // Only the first result counts, because a response can also arrive after the timeout.
    if (abortController.signal.aborted) return;
    stop();
    onResult(isConnected);
  };
  const stopTimeout = runAfter(attemptTimeout, () => finish(false));
  // Bypass the cache. Otherwise a browser delays the request until an identical one has ended.
  fetch(url, { cache: 'no-store', signal: abortController.signal }).then(
    answer => finish(answer.ok),
    () => finish(false),
  );
  return stop;
}
