/**
 * The clock of the simulated devices and the simulated back end. A test can move the clock ahead. All tasks that become
 * due then run immediately.
 */

/** Every function that schedules a callback returns a function that cancels it. */
export interface Clock {
  /** Runs the callback once, after a delay in real time. Moving the clock ahead doesn't shorten the delay. */
  runAfter(ms: number, callback: () => void): () => void;
  /** Runs the callback repeatedly, at an interval in real time. Moving the clock ahead doesn't shorten the interval. */
  runEvery(ms: number, callback: () => void): () => void;
  /** The simulated time in epoch milliseconds. It is ahead of the real time if a test has moved the clock. */
  now(): number;
  /** Runs the callback once, when the simulated time reaches `time`. */
  runAt(time: number, callback: () => void): () => void;
  /**
   * Runs the callback whenever the simulated time reaches a multiple of `ms`. With 60,000, it runs at every full
   * minute.
   */
  runAtMultiplesOf(ms: number, callback: () => void): () => void;
}

export function startClock() {
  const cancelFunctions = new Set<() => void>();
  const scheduledTasks = new Set<{ time: number; callback: () => void }>();
  /** How far the clock is ahead of the real time, in ms. */
  let offset = 0;
  /** While a scheduled task runs, `now` returns the time for which it was scheduled. */
  let taskTime: number | undefined;

  /** Makes sure that stopping the clock cancels this timer. Returns a function that cancels only this timer. */
  const registerTimer = (timer: NodeJS.Timeout) => {
    const stop = () => {
      clearTimeout(timer);
      cancelFunctions.delete(stop);
    };
    cancelFunctions.add(stop);
    return stop;
  };

  /** Returns the earliest of the tasks that are scheduled for `time` or before. */
  function findNextDueTask(time: number) {
    let nextTask;
    for (const task of scheduledTasks)
      if (task.time <= time && (!nextTask || task.time < nextTask.time)) nextTask = task;
    return nextTask;
  }

  function runDueTasks() {
    const currentTime = Date.now() + offset;
    // Search again after each task, because tasks can schedule and cancel other tasks.
    for (let task = findNextDueTask(currentTime); task; task = findNextDueTask(currentTime)) {
      scheduledTasks.delete(task);
      taskTime = task.time;
      try {
        task.callback();
      } finally {
        taskTime = undefined;
      }
    }
  }

  const clock: Clock = {
    runAfter(ms, callback) {
      const stop = registerTimer(
        setTimeout(() => {
          stop();
          callback();
        }, ms),
      );
      return stop;
    },
    runEvery: (ms, callback) => registerTimer(setInterval(callback, ms)),
    now: () => taskTime ?? Date.now() + offset,
    runAt(time, callback) {
      const task = { time: Math.max(time, clock.now()), callback };
      scheduledTasks.add(task);
      return () => void scheduledTasks.delete(task);
    },
    runAtMultiplesOf(ms, callback) {
      let stop: () => void;
      const scheduleNext = () => {
        const nextMultiple = (Math.floor(clock.now() / ms) + 1) * ms;
        stop = clock.runAt(nextMultiple, () => {
          // Schedule the next run first. The callback can then cancel it, and an error in the callback doesn't prevent
          // it.
          scheduleNext();
          callback();
        });
      };
      scheduleNext();
      return () => stop();
    },
  };
  clock.runEvery(100, runDueTasks);

  return {
    ...clock,
    /** Moves the clock ahead, and runs all tasks that become due, in the order of their times. */
    advance(ms: number) {
      offset += ms;
      runDueTasks();
    },
    /** Cancels all scheduled callbacks. */
    stop: () => cancelFunctions.forEach(stop => stop()),
  };
}
