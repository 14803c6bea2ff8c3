/** The desk's time: short waits that run as they are, and one clock for all that is due at a time of day. */

export interface Clock {
  /** For what takes a moment, such as an answer. Gives a function that calls it off, as all of these do. */
  runAfter(ms: number, callback: () => void): () => void;
  runEvery(ms: number, callback: () => void): () => void;
  /** Epoch milliseconds; ahead of the machine's by all that the clock was moved. */
  now(): number;
  /** When the clock shows this time, whether it ran there or was moved. */
  runAt(time: number, callback: () => void): () => void;
  /** Whenever the clock passes a whole multiple of this span: 60,000 is every full minute. */
  runAtMultiplesOf(ms: number, callback: () => void): () => void;
}

export function startClock() {
  const stopFunctions = new Set<() => void>();
  const scheduledTasks = new Set<{ time: number; callback: () => void }>();
  let offset = 0;
  /** While something due is done, the clock shows its time. */
  let taskTime: number | undefined;

  const trackTimer = (timer: NodeJS.Timeout) => {
    const stop = () => {
      clearTimeout(timer);
      stopFunctions.delete(stop);
    };
    stopFunctions.add(stop);
    return stop;
  };

  function runDueTasks() {
    const currentTime = Date.now() + offset;
    for (;;) {
      let nextTask;
      for (const task of scheduledTasks)
        if (task.time <= currentTime && (!nextTask || task.time < nextTask.time)) nextTask = task;
      if (!nextTask) return;
      scheduledTasks.delete(nextTask);
      taskTime = nextTask.time;
      try {
        nextTask.callback();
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
        stop = clock.runAt((Math.floor(clock.now() / ms) + 1) * ms, () => {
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
    /** All that falls due on the way is done, in its order. */
    advance(ms: number) {
      offset += ms;
      runDueTasks();
    },
    /** Everything ends with the desk. */
    stop: () => stopFunctions.forEach(stop => stop()),
  };
}
