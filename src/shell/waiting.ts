/** Waiting for a while, for ever, or for as long as an owner lives. */

/** Without a time it only lets the page draw and take taps. */
export const pause = (ms = 0): Promise<void> => new Promise(resolve => setTimeout(resolve, ms));

/** What a step gets whose screen has closed: it goes no further. */
export const never = (): Promise<never> => new Promise(() => undefined);

/** A timer that ends with its owner. Gives a function that ends it earlier. */
export function ownedTimer(owner: { own(end: () => void): () => void }, ms: number, act: () => void): () => void {
  const timer = setTimeout(() => {
    stop();
    act();
  }, ms);
  const stop = owner.own(() => clearTimeout(timer));
  return stop;
}

/** Called while it runs, it runs once more, however often it was called. */
export function oneAtATime(act: () => Promise<unknown>): () => Promise<void> {
  let running = false;
  let asked = false;
  return async () => {
    asked = true;
    if (running) return;
    running = true;
    try {
      while (asked) {
        asked = false;
        await act();
      }
    } finally {
      running = false;
    }
  };
}
