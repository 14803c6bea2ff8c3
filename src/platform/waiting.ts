/**
 * Waiting for a while, for ever, or for as long as an owner lives.
 *
 * A phone that is put away stops its timers: an Android goes on with them at the return, where they stood, and an iPhone then
 * runs at once all that fell due. Messages are heard all the while. So a timer may draw, but not decide: what it sets off may
 * come hours late. What the user has ordered takes `orderPause`, and what comes to an end by itself `limit` or `stopwatch`.
 */
import { outOfSight, withoutFocus } from './away';

type Stop = () => void;

/** Without a time it only lets the page draw and take taps. */
export const pause = (ms = 0): Promise<void> => new Promise(resolve => later(ms, resolve));

/** What a step gets whose screen has closed: it goes no further. */
export const never = (): Promise<never> => new Promise(() => undefined);

/** For what may just as well happen at the return. */
export function later(ms: number, act: () => void): Stop {
  const id = setTimeout(act, ms);
  return () => clearTimeout(id);
}

/** Again and again, but while the phone is put away. */
export function every(ms: number, act: () => void): Stop {
  const id = setInterval(act, ms);
  return () => clearInterval(id);
}

/**
 * The moment between an order and its command. It is over when its time is up or the user turns to something else, whichever
 * is first: what was ordered before must not go out at the return.
 */
export function orderPause(ms: number, act: () => void): Stop {
  let isOver = false;
  const over = () => {
    if (isOver) return;
    stop();
    act();
  };
  const [stopTimer, stopWatching] = [later(ms, over), withoutFocus.onChange(over)];
  const stop = () => {
    isOver = true;
    stopTimer();
    stopWatching();
  };
  // An Android hears answers while it is away, and one may lead to the next order.
  if (withoutFocus.now) void Promise.resolve().then(over);
  return stop;
}

/**
 * How many ms have gone. A phone's clock may be set, and the other one stands still while the phone sleeps: whichever has
 * gone further counts, so that what waits for an end never waits too long.
 */
export function stopwatch(): () => number {
  const [date, steady] = [Date.now(), performance.now()];
  return () => Math.max(Date.now() - date, performance.now() - steady);
}

/** In ms after a return: within that the line is up again, and whoever was asked has answered. */
const lineSpeaksFirst = 10_000;
let returns = 0;
let sinceReturn = () => Infinity;
const limits = new Set<() => void>();
outOfSight.onChange(isOut => {
  if (isOut) return;
  returns++;
  sinceReturn = stopwatch();
  for (const look of Array.from(limits)) look();
});

/**
 * "Too late", "nobody answers": the moment after which somebody gives up. It counts the time that the phone was away; but what
 * came meanwhile may still be on its way, so nobody gives up right after a return.
 */
export function limit(ms: number, giveUp: () => void): Stop {
  const [gone, returnsBefore] = [stopwatch(), returns];
  let stopTimer: Stop;
  const grace = () =>
    outOfSight.now ? lineSpeaksFirst : returns > returnsBefore ? lineSpeaksFirst - sinceReturn() : 0;
  const wait = () => (stopTimer = later(Math.max(ms - gone(), grace(), 0), due));
  const due = () => {
    if (grace() > 0) return void wait();
    stop();
    giveUp();
  };
  const look = () => {
    stopTimer();
    wait();
  };
  const stop = () => {
    stopTimer();
    limits.delete(look);
  };
  limits.add(look);
  wait();
  return stop;
}

/** `owned(screen, limit, 10_000, giveUp)`: a limit that also ends with the screen. Gives a function that ends it earlier. */
export function owned(
  owner: { own(end: () => void): () => void },
  begin: (ms: number, act: () => void) => Stop,
  ms: number,
  act: () => void,
): Stop {
  const end = begin(ms, () => {
    stop();
    act();
  });
  const stop = owner.own(end);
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
