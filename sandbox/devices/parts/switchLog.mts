/** What a device tells the log service whenever it switches: what it did (`cz`), and what made it do so (`tp`). */
import type { Switching } from '../../types.mts';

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
type Place = Pick<Switching, 'channel' | 'add'>;

interface Output {
  isOn: () => unknown;
  /** A relay's, unless it says otherwise. */
  logs?: readonly [off: number, on: number];
  /** Why it switched by itself; without a reason its inching time has run out. */
  why?: () => number | undefined;
  place?: () => Place;
}

/** What a device that is away does is never heard of. */
export function switchLog(isOnline: () => boolean) {
  const entries: Switching[] = [];
  const watched: (() => void)[] = [];
  let asker: number | undefined;

  /** For what is done rather than switched, such as a restart. */
  function note(cz: number, tp = asker ?? causes.inching, place?: Place) {
    // The machine's time, also when the desk's clock was moved: no app asks for entries of the future.
    if (isOnline()) entries.push({ time: Date.now(), tp, cz, ...place });
  }
  const look = () => watched.forEach(one => one());

  return {
    entries,
    note,
    /** Logs all that has switched since the last look. */
    look,
    watch({ isOn, logs = actions.relay, why, place }: Output) {
      let on = Boolean(isOn());
      watched.push(() => {
        if (on === Boolean(isOn())) return;
        on = !on;
        note(logs[on ? 1 : 0], why?.(), place?.());
      });
    },
    /** Whatever switches meanwhile, and knows no reason of its own, has this cause. */
    because(cause: number, act: () => void) {
      look();
      asker = cause;
      try {
        act();
        look();
      } finally {
        asker = undefined;
      }
    },
  };
}
