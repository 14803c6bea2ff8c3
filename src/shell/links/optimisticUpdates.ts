/**
 * Optimistic updates: a screen shows a new value before the device reports it, and rolls it back to the old value if
 * the command is lost. A command is lost if there is no connection to the broker within five seconds, if the broker
 * doesn't acknowledge the command, or if a Bluetooth write or a datagram fails.
 *
 * This only works for commands that are sent before the `send` callback returns, or that wait for the broker by then
 * (`mqttInit`). It doesn't cover commands that are sent after an `await` or by a timer.
 */

/** Rolls back the updates for one command. */
type Rollback = (() => void) & { onWaiting?: OnWaiting };
/** Runs with `true` when the command has to wait for the broker, and with `false` when it is sent after all. */
type OnWaiting = (isWaiting: boolean) => void;

let currentCommandRollback: Rollback | undefined;

/**
 * Returns the function that rolls back the updates for the command that is being sent. Code that sends messages must
 * call this before its first `await`, and call the returned function if the message is lost.
 */
export const getRollbackOfCurrentCommand = (): Rollback | undefined => currentCommandRollback;

interface TrackedCommand {
  /** Sends the command, or several commands. */
  send: () => void;
  /** Runs once if any of these commands is lost. */
  onLost: () => void;
  /** If this is missing and calls are nested, the `onWaiting` of the outer call runs. */
  onWaiting?: OnWaiting;
}

/**
 * Runs `send` now, and `onLost` only if a command that `send` sends is lost. Calls can be nested: then the outer
 * `onLost` runs too.
 */
export function rollBackIfLost({ send, onLost, onWaiting }: TrackedCommand): void {
  const outerRollback = currentCommandRollback;
  let isRolledBack = false;
  const rollBack = () => {
    if (isRolledBack) return;
    isRolledBack = true;
    onLost();
    outerRollback?.();
  };
  currentCommandRollback = Object.assign(rollBack, { onWaiting: onWaiting ?? outerRollback?.onWaiting });
  try {
    send();
  } finally {
    currentCommandRollback = outerRollback;
  }
}

/**
 * Changes the state and sends the command. If the command is lost, the old values return, except where the state has
 * changed again since.
 */
export function showOptimistically<T extends object>(state: T, changes: Partial<T>, send: () => void): void {
  const names = Object.keys(changes) as (keyof T)[];
  const oldValues = names.map(name => [name, state[name]] as const);
  Object.assign(state, changes);
  const restoreOldValues = () => {
    for (const [name, oldValue] of oldValues) {
      const hasChangedAgain = !Object.is(state[name], changes[name]);
      if (!hasChangedAgain) state[name] = oldValue;
    }
  };
  rollBackIfLost({ send, onLost: restoreOldValues });
}

/**
 * Like `showOptimistically`, but for one entry of a list. Don't pass a whole list to `showOptimistically`: if another
 * entry changes before the command is lost, the state contains a new list, and the lost change isn't rolled back.
 */
export function showEntryOptimistically<Name extends string, Entry>(
  state: Record<Name, readonly Entry[]>,
  name: Name,
  index: number,
  entry: Entry,
  send: () => void,
): void {
  const replaceEntry = (newEntry: Entry) => {
    state[name] = state[name].map((presentEntry, i) => (i === index ? newEntry : presentEntry));
  };
  const oldEntry = state[name][index]!;
  replaceEntry(entry);
  const restoreEntry = () => {
    const hasChangedAgain = !Object.is(state[name][index], entry);
    if (!hasChangedAgain) replaceEntry(oldEntry);
  };
  rollBackIfLost({ send, onLost: restoreEntry });
}
