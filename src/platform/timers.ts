/**
 * Timers and timeouts that work on a phone.
 *
 * Phones stop the timers of an app in the background. When the user returns, all that are due run at once: on an iPhone
 * just before the app learns of the return, and on Android just after it. But if an Android phone was in deep sleep,
 * the timers continue where they stopped. So a callback may run hours late, while messages still arrive in between.
 *
 * Use `runAfter` and `runEvery` only for things that may be late, such as an update of the display. Use `delayCommand`
 * to send a user's command after a delay, `startTimeout` or `startStopwatch` to notice that something takes too long,
 * and `runWhenVisible` before you show something for a limited time.
 */
import { appInBackground, appUnfocused } from './appState';

type Cancel = () => void;

/** Resolves after `ms`. */
export const pause = (ms: number): Promise<void> => new Promise(resolve => runAfter(ms, resolve));

/** Gives the app time to render and to handle taps. Await this regularly in a loop that takes long. */
export const letAppRespond = (): Promise<void> => pause(0);

/** Returns a promise that never resolves. Awaiting it stops an async function whose screen has closed. */
export const waitForever = (): Promise<never> => new Promise(() => undefined);

/** Runs `callback` after `ms`, or later if the app was in the background meanwhile. */
export function runAfter(ms: number, callback: () => void): Cancel {
  const id = setTimeout(callback, ms);
  return () => clearTimeout(id);
}

/** Runs `callback` every `ms`, except while the app is in the background. */
export function runEvery(ms: number, callback: () => void): Cancel {
  const id = setInterval(callback, ms);
  return () => clearInterval(id);
}

/** Runs `callback` now, or when the app returns if it is in the background. */
export function runWhenVisible(callback: () => void): Cancel {
  if (!appInBackground.value) {
    callback();
    return () => undefined;
  }
  const stopWatching = appInBackground.onChange(() => {
    stopWatching();
    callback();
  });
  return stopWatching;
}

/**
 * Runs `callback` after `ms`, or as soon as the app loses the focus. Otherwise a command that the user gave before
 * leaving the app would be sent only after the return, maybe hours later.
 */
export function delayCommand(ms: number, callback: () => void): Cancel {
  let isFinished = false;
  const finish = () => {
    if (isFinished) return;
    stop();
    callback();
  };
  const stopTimer = runAfter(ms, finish);
  const stopWatching = appUnfocused.onChange(finish);
  const stop = () => {
    isFinished = true;
    stopTimer();
    stopWatching();
  };
  // On Android, the app still receives messages in the background, and such a message may cause another command. Don't
  // wait for the timer then.
  if (appUnfocused.value) void Promise.resolve().then(finish);
  return stop;
}

/**
 * Starts measuring and returns a function that returns the elapsed time in ms. Uses the larger result of two clocks,
 * because the user may change the phone's time, and `performance.now()` may stand still while the phone sleeps. So a
 * caller may stop waiting too early, but never waits too long.
 */
export function startStopwatch(): () => number {
  const startDate = Date.now();
  const startTime = performance.now();
  return () => Math.max(Date.now() - startDate, performance.now() - startTime);
}

/** The time after the user's return until the connections are restored and pending replies have arrived, in ms. */
const graceAfterReturn = 10_000;
let returnCount = 0;
let returnStopwatch = () => Infinity;
/** Returns the time since the app's last return from the background, in ms. */
export const timeSinceReturn = (): number => returnStopwatch();
const runningTimeouts = new Set<() => void>();
appInBackground.onChange(isInBackground => {
  if (isInBackground) return;
  returnCount++;
  returnStopwatch = startStopwatch();
  for (const restartTimer of Array.from(runningTimeouts)) restartTimer();
});

/**
 * Runs `onTimeout` after `ms`, unless the returned function was called before. Time in the background counts. But
 * replies may still arrive after the user's return, so a timeout that started earlier waits for at least
 * `graceAfterReturn`.
 */
export function startTimeout(ms: number, onTimeout: () => void): Cancel {
  const elapsed = startStopwatch();
  const returnCountAtStart = returnCount;
  let stopTimer: Cancel;
  const remainingGrace = () => {
    if (appInBackground.value) return graceAfterReturn;
    const hasReturnedSinceStart = returnCount > returnCountAtStart;
    return hasReturnedSinceStart ? graceAfterReturn - timeSinceReturn() : 0;
  };
  const startTimer = () => {
    const remainingTime = Math.max(ms - elapsed(), remainingGrace(), 0);
    stopTimer = runAfter(remainingTime, onTimer);
  };
  const onTimer = () => {
    if (remainingGrace() > 0) return startTimer();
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

/**
 * Starts a timer that is also canceled when its owner, usually a screen, closes. Returns a function that cancels it
 * earlier. Example: `startTimerWithCleanup(screen, startTimeout, 10_000, giveUp)`.
 */
export function startTimerWithCleanup(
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

/**
 * Wraps `operation` so that it never runs twice at the same time. Any number of calls during a run cause one more run
 * after it.
 */
export function coalesceCalls(operation: () => Promise<unknown>): () => Promise<void> {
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
