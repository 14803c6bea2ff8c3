/** What a device tells the log service whenever it switches: what it did (`cz`), and what made it do so (`tp`). */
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

/** Each pair is what is logged for going off, and for going on. */
export const actions = { relay: [0, 1], stop: [6, 7], output: [11, 12] } as const;

/** Whose it is, where the device has several channels or supplies. */
type OutputId = Pick<SwitchLogEntry, 'channel' | 'add'>;

interface Output {
  isOn: () => unknown;
  /** A relay's, unless it says otherwise. */
  loggedActions?: readonly [off: number, on: number];
  /** Why it switched by itself; without a reason its inching time has run out. */
  getCause?: () => number | undefined;
  getOutputId?: () => OutputId;
}

/** What a device that is away does is never heard of. */
export function createSwitchLog(isOnline: () => boolean) {
  const entries: SwitchLogEntry[] = [];
  const outputChecks: (() => void)[] = [];
  let currentCause: number | undefined;

  /** For what is done rather than switched, such as a restart. */
  function addEntry(cz: number, tp = currentCause ?? causes.inching, outputId?: OutputId) {
    // The machine's time, also when the desk's clock was moved: no app asks for entries of the future.
    if (isOnline()) entries.push({ time: Date.now(), tp, cz, ...outputId });
  }
  const logChanges = () => outputChecks.forEach(check => check());

  return {
    entries,
    addEntry,
    /** Logs all that has switched since the last look. */
    logChanges,
    watchOutput({ isOn, loggedActions = actions.relay, getCause, getOutputId }: Output) {
      let wasOn = Boolean(isOn());
      outputChecks.push(() => {
        if (wasOn === Boolean(isOn())) return;
        wasOn = !wasOn;
        addEntry(loggedActions[wasOn ? 1 : 0], getCause?.(), getOutputId?.());
      });
    },
    /** Whatever switches meanwhile, and knows no reason of its own, has this cause. */
    withCause(cause: number, callback: () => void) {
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
