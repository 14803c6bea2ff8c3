/**
 * The operation log of a device, which the app can show. Each entry contains the code of an action (`cz`) and of its
 * cause (`tp`).
 */
import type { SwitchLogEntry } from '../../types.mts';

/** The codes of the causes in the log (`tp`). */
export const causes = {
  key: 1,
  timer: 2,
  app: 3,
  /** The relay was switched on, and has then switched itself off after a fixed time. */
  inching: 4,
  heating: 5,
  cooling: 6,
  humidifying: 7,
  drying: 8,
  tooWarm: 9,
  tooCold: 10,
  sensorLost: 40,
};

/**
 * For each kind of output, the code for switching it off and the code for switching it on. `stop` stands for an
 * emergency stop, and `output` for the output of a power supply.
 */
export const actions = { relay: [0, 1], stop: [6, 7], output: [11, 12] } as const;

/** Identifies the output if the device has several channels or power supplies. */
type OutputId = Pick<SwitchLogEntry, 'channel' | 'add'>;

interface Output {
  isOn: () => unknown;
  /** The codes for switching the output off and on. Without `loggedActions`, the log uses the codes of a relay. */
  loggedActions?: readonly [off: number, on: number];
  /**
   * Runs each time the output has switched. Returns the cause if the device has switched the output by itself. If the
   * function returns `undefined`, the log entry gets the cause that was passed to `runWithCause`. Outside
   * `runWithCause`, the entry gets `causes.inching`.
   */
  getCause?: () => number | undefined;
  getOutputId?: () => OutputId;
}

/** While the device is offline, nothing is logged. */
export function createSwitchLog(isOnline: () => boolean) {
  const entries: SwitchLogEntry[] = [];
  const outputChecks: (() => void)[] = [];
  let currentCause: number | undefined;

  /**
   * Adds an entry to the log. Don't call this function for an output that was passed to `watchOutput`, because its
   * changes are logged automatically.
   */
  function addEntry(action: number, cause = currentCause ?? causes.inching, outputId?: OutputId) {
    // The entry contains the real time, because a test may have moved the sandbox clock ahead. The app never requests
    // entries from the future.
    if (isOnline()) entries.push({ time: Date.now(), tp: cause, cz: action, ...outputId });
  }
  const logChanges = () => outputChecks.forEach(check => check());

  return {
    entries,
    addEntry,
    /** Logs the outputs that have switched since the last call. */
    logChanges,
    /** Starts to log the changes of an output. */
    watchOutput({ isOn, loggedActions = actions.relay, getCause, getOutputId }: Output) {
      let wasOn = Boolean(isOn());
      outputChecks.push(() => {
        const isNowOn = Boolean(isOn());
        if (isNowOn === wasOn) return;
        wasOn = isNowOn;
        addEntry(loggedActions[isNowOn ? 1 : 0], getCause?.(), getOutputId?.());
      });
    },
    /**
     * Runs the callback, and logs the outputs that the callback switches. Their log entries get the given cause, unless
     * the `getCause` of an output returns another cause.
     */
    runWithCause(cause: number, callback: () => void) {
      // Log earlier changes first, because they have a different cause.
      logChanges();
      currentCause = cause;
      try {
        callback();
        logChanges();
      } finally {
        currentCause = undefined;
      }
    },
  };
}
