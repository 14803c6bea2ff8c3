/** Asks an address again and again until it answers. */
import { later } from '../../platform/waiting';

/** In ms: from a failure to the next attempt, and for one attempt. */
const [interval, timeout] = [3000, 5000];

/** Gives a function that ends it. */
export function waitForNetwork(url: string, reached: () => void): () => void {
  let stop: () => void;
  const attempt = () => {
    const asking = new AbortController();
    const end = (next: () => void) => {
      // Whatever comes after the first end of an attempt is late.
      if (asking.signal.aborted) return;
      stop();
      next();
    };
    const again = () => void (stop = later(interval, attempt));
    const stopLimit = later(timeout, () => end(again));
    stop = () => {
      stopLimit();
      // A phone asks only so many things at a time.
      asking.abort();
    };
    // Past the cache: a browser lets a request wait behind an identical one that hangs.
    fetch(url, { cache: 'no-store', signal: asking.signal }).then(
      answer => end(answer.ok ? reached : again),
      () => end(again),
    );
  };
  attempt();
  return () => stop();
}
