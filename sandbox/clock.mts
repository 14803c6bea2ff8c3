/** The desk's time: short waits that run as they are, and one clock for all that is due at a time of day. */

export interface Clock {
  /** For what takes a moment, such as an answer. Gives a function that calls it off, as all of these do. */
  after(ms: number, act: () => void): () => void;
  every(ms: number, act: () => void): () => void;
  /** Epoch milliseconds; ahead of the machine's by all that the clock was moved. */
  now(): number;
  /** When the clock shows this time, whether it ran there or was moved. */
  at(time: number, act: () => void): () => void;
  /** Whenever the clock passes a whole multiple of this span: 60,000 is every full minute. */
  atEvery(ms: number, act: () => void): () => void;
}

export function startClock() {
  const running = new Set<() => void>();
  const due = new Set<{ time: number; act: () => void }>();
  let ahead = 0;
  /** While something due is done, the clock shows its time. */
  let standing: number | undefined;

  const started = (timer: NodeJS.Timeout) => {
    const stop = () => {
      clearTimeout(timer);
      running.delete(stop);
    };
    running.add(stop);
    return stop;
  };

  function doWhatIsDue() {
    const until = Date.now() + ahead;
    for (;;) {
      let next;
      for (const one of due) if (one.time <= until && (!next || one.time < next.time)) next = one;
      if (!next) return;
      due.delete(next);
      standing = next.time;
      try {
        next.act();
      } finally {
        standing = undefined;
      }
    }
  }

  const clock: Clock = {
    after(ms, act) {
      const stop = started(
        setTimeout(() => {
          stop();
          act();
        }, ms),
      );
      return stop;
    },
    every: (ms, act) => started(setInterval(act, ms)),
    now: () => standing ?? Date.now() + ahead,
    at(time, act) {
      const one = { time: Math.max(time, clock.now()), act };
      due.add(one);
      return () => void due.delete(one);
    },
    atEvery(ms, act) {
      let stop: () => void;
      const wait = () => {
        stop = clock.at((Math.floor(clock.now() / ms) + 1) * ms, () => {
          wait();
          act();
        });
      };
      wait();
      return () => stop();
    },
  };
  clock.every(100, doWhatIsDue);

  return {
    ...clock,
    /** All that falls due on the way is done, in its order. */
    moveAhead(ms: number) {
      ahead += ms;
      doWhatIsDue();
    },
    /** Everything ends with the desk. */
    stop: () => running.forEach(stop => stop()),
  };
}
