/** A device's operation log. Each entry contains the code of an action (`cz`) and of its cause (`tp`). */
import type { SwitchLogEntry } from '../../types.mts';

export const causes = {
  key: 1,
  timer: 2,
  app: 3,
  inching: 4,
  heating: 5,
  cooling: 6,
  humidifying: 7,
  drying: 8,
  tooWarm: 9,
  tooCold: 10,
  sensorLost: 40,
};

/** The codes for switching off and for switching on. */
export const actions = { relay: [0, 1], stop: [6, 7], output: [11, 12] } as const;

/** Identifies the output if the device has several channels or power supplies. */
type OutputId = Pick<SwitchLogEntry, 'channel' | 'add'>;

interface Output {
  isOn: () => unknown;
  /** Without this, the actions of a relay. */
  loggedActions?: readonly [off: number, on: number];
  /**
   * Returns the cause if the device has switched this output by itself. Without it, the entry gets the cause that was
   * passed to `runWithCause`, or else `causes.inching`.
   */
  getCause?: () => number | undefined;
  getOutputId?: () => OutputId;
}

/** While the device is offline, nothing is logged. */
export function createSwitchLog(isOnline: () => boolean) {
  const entries: SwitchLogEntry[] = [];
  const outputChecks: (() => void)[] = [];
  let currentCause: number | undefined;

  /** Only call this for actions that don't switch an output, such as a restart. */
  function addEntry(cz: number, tp = currentCause ?? causes.inching, outputId?: OutputId) {
    // Not the time of the sandbox clock, which may have been moved ahead: the app never requests entries from the
    // future.
    if (isOnline()) entries.push({ time: Date.now(), tp, cz, ...outputId });
  }
  const logChanges = () => outputChecks.forEach(check => check());

  return {
    entries,
    addEntry,
    /** Logs the outputs that have switched since the last call. */
    logChanges,
    /** From now on, `logChanges` also logs this output. */
    watchOutput({ isOn, loggedActions = actions.relay, getCause, getOutputId }: Output) {
      let wasOn = Boolean(isOn());
      outputChecks.push(() => {
        if (wasOn === Boolean(isOn())) return;
        wasOn = !wasOn;
        addEntry(loggedActions[wasOn ? 1 : 0], getCause?.(), getOutputId?.());
      });
    },
    /** Logs the outputs that switch during the callback, with this cause unless `getCause` returns another one. */
    runWithCause(cause: number, callback: () => void) {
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
