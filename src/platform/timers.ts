/**
 * Waiting for a while, for ever, or for as long as an owner lives.
 *
 * A phone that is put away stops its timers: an Android goes on with them at the return, where they stood, and an iPhone then
 * runs at once all that fell due. Messages are heard all the while. So a timer may draw, but not decide: what it sets off may
 * come hours late. What the user has ordered takes `orderPause`, and what comes to an end by itself `limit` or `stopwatch`.
 */
import { appInBackground, appUnfocused } from './appState';

type Cancel = () => void;

/** Without a time it only lets the page draw and take taps. */
export const pause = (ms = 0): Promise<void> => new Promise(resolve => runAfter(ms, resolve));

/** What a step gets whose screen has closed: it goes no further. */
export const neverResolves = (): Promise<never> => new Promise(() => undefined);

/** For what may just as well happen at the return. */
export function runAfter(ms: number, callback: () => void): Cancel {
  const id = setTimeout(callback, ms);
  return () => clearTimeout(id);
}

/** Again and again, but while the phone is put away. */
export function runEvery(ms: number, callback: () => void): Cancel {
  const id = setInterval(callback, ms);
  return () => clearInterval(id);
}

/**
 * The moment between an order and its command. It is over when its time is up or the user turns to something else, whichever
 * is first: what was ordered before must not go out at the return.
 */
export function delayCommand(ms: number, callback: () => void): Cancel {
  let isFinished = false;
  const finish = () => {
    if (isFinished) return;
    stop();
    callback();
  };
  const [stopTimer, stopWatching] = [runAfter(ms, finish), appUnfocused.onChange(finish)];
  const stop = () => {
    isFinished = true;
    stopTimer();
    stopWatching();
  };
  // An Android hears answers while it is away, and one may lead to the next order.
  if (appUnfocused.value) void Promise.resolve().then(finish);
  return stop;
}

/**
 * How many ms have gone. A phone's clock may be set, and the other one stands still while the phone sleeps: whichever has
 * gone further counts, so that what waits for an end never waits too long.
 */
export function stopwatch(): () => number {
  const [startDate, startTime] = [Date.now(), performance.now()];
  return () => Math.max(Date.now() - startDate, performance.now() - startTime);
}

/** In ms after a return: within that the line is up again, and whoever was asked has answered. */
const graceAfterReturn = 10_000;
let returnCount = 0;
let timeSinceReturn = () => Infinity;
const runningTimeouts = new Set<() => void>();
appInBackground.onChange(isInBackground => {
  if (isInBackground) return;
  returnCount++;
  timeSinceReturn = stopwatch();
  for (const restartTimer of Array.from(runningTimeouts)) restartTimer();
});

/**
 * "Too late", "nobody answers": the moment after which somebody gives up. It counts the time that the phone was away; but what
 * came meanwhile may still be on its way, so nobody gives up right after a return.
 */
export function startTimeout(ms: number, onTimeout: () => void): Cancel {
  const [elapsed, returnCountAtStart] = [stopwatch(), returnCount];
  let stopTimer: Cancel;
  const remainingGrace = () =>
    appInBackground.value
      ? graceAfterReturn
      : returnCount > returnCountAtStart
        ? graceAfterReturn - timeSinceReturn()
        : 0;
  const startTimer = () => (stopTimer = runAfter(Math.max(ms - elapsed(), remainingGrace(), 0), onTimer));
  const onTimer = () => {
    if (remainingGrace() > 0) return void startTimer();
    stop();
    onTimeout();
  };
  const restartTimer = () => {
    stopTimer();
    startTimer();
  };
  const stop = () => {
    stopTimer();
    runningTimeouts.delete(restartTimer);
  };
  runningTimeouts.add(restartTimer);
  startTimer();
  return stop;
}

/** `owned(screen, limit, 10_000, giveUp)`: a limit that also ends with the screen. Gives a function that ends it earlier. */
export function startWithCleanup(
  owner: { addCleanup(cancelTimer: () => void): () => void },
  startTimer: (ms: number, callback: () => void) => Cancel,
  ms: number,
  callback: () => void,
): Cancel {
  const cancelTimer = startTimer(ms, () => {
    stop();
    callback();
  });
  const stop = owner.addCleanup(cancelTimer);
  return stop;
}

/** Called while it runs, it runs once more, however often it was called. */
export function oneAtATime(operation: () => Promise<unknown>): () => Promise<void> {
  let isRunning = false;
  let isRequested = false;
  return async () => {
    isRequested = true;
    if (isRunning) return;
    isRunning = true;
    try {
      while (isRequested) {
        isRequested = false;
        await operation();
      }
    } finally {
      isRunning = false;
    }
  };
}
