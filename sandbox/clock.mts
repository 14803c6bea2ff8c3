/** The clock of the simulated devices and back end. When a test moves it ahead, all tasks due by then run at once. */

/** All functions that schedule a callback return a function that cancels it. */
export interface Clock {
  /** Runs the callback once after a real delay, such as a device's reply time. Moving the clock has no effect on it. */
  runAfter(ms: number, callback: () => void): () => void;
  /** Runs the callback repeatedly, in real time like `runAfter`. */
  runEvery(ms: number, callback: () => void): () => void;
  /** The simulated time in epoch milliseconds: the real time plus the total by which the clock was moved ahead. */
  now(): number;
  /** Runs the callback once when the clock reaches this time, by itself or because it was moved. */
  runAt(time: number, callback: () => void): () => void;
  /** Runs the callback whenever the clock passes a multiple of `ms`: 60,000 means every full minute. */
  runAtMultiplesOf(ms: number, callback: () => void): () => void;
}

export function startClock() {
  const stopFunctions = new Set<() => void>();
  const scheduledTasks = new Set<{ time: number; callback: () => void }>();
  let offset = 0;
  /** While a scheduled task runs, `now` returns the time for which it was scheduled. */
  let taskTime: number | undefined;

  const trackTimer = (timer: NodeJS.Timeout) => {
    const stop = () => {
      clearTimeout(timer);
      stopFunctions.delete(stop);
    };
    stopFunctions.add(stop);
    return stop;
  };

  /** Returns the earliest task that is due at this time. */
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
      const stop = trackTimer(
        setTimeout(() => {
          stop();
          callback();
        }, ms),
      );
      return stop;
    },
    runEvery: (ms, callback) => trackTimer(setInterval(callback, ms)),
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
    /** Moves the clock ahead, and runs all tasks that are due by then in order of their time. */
    advance(ms: number) {
      offset += ms;
      runDueTasks();
    },
    /** Cancels everything that was scheduled. */
    stop: () => stopFunctions.forEach(stop => stop()),
  };
}
