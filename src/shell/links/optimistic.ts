/**
 * What a screen shows before its device has reported it goes back when the command for it is lost: on a line that is down,
 * after a vain wait for the broker, on one that dies before the answer, in a Bluetooth write that fails. Covered are the
 * commands that `send` gives before it returns, and what waits for the broker since then; none that are given after an
 * `await` or by a timer.
 */
type Rollback = (() => void) & { onWaiting?: OnWaiting };
/** The order has to wait for its line; or it leaves now, after such a wait. */
type OnWaiting = (isWaiting: boolean) => void;

let currentCommandRollback: Rollback | undefined;

/** For whoever sends, asked before the first `await`: what to do if this text is lost. */
export const currentRollback = (): Rollback | undefined => currentCommandRollback;

/** Takes back, once, if any command that `send` gives is lost. */
export function rollBackIfLost(rollBack: () => void, send: () => void, onWaiting?: OnWaiting): void {
  const outer = currentCommandRollback;
  let isRolledBack = false;
  const onLost = () => {
    if (isRolledBack) return;
    isRolledBack = true;
    rollBack();
    outer?.();
  };
  currentCommandRollback = Object.assign(onLost, { onWaiting: onWaiting ?? outer?.onWaiting });
  try {
    send();
  } finally {
    currentCommandRollback = outer;
  }
}

/** Writes a setting as it will be, and gives the command for it. */
export function showOptimistically<T extends object>(state: T, changes: Partial<T>, send: () => void): void {
  const names = Object.keys(changes) as (keyof T)[];
  const oldValues = names.map(name => [name, state[name]] as const);
  Object.assign(state, changes);
  rollBackIfLost(() => {
    for (const [name, value] of oldValues) if (Object.is(state[name], changes[name])) state[name] = value;
  }, send);
}

/**
 * The same for one entry of a list. `showEarly` with a new list would not do: once another entry is changed too, the list is
 * no longer the one that it knows, and what was lost would stay in there for the next command to take along.
 */
export function showEntryOptimistically<Name extends string, Entry>(
  state: Record<Name, readonly Entry[]>,
  name: Name,
  index: number,
  entry: Entry,
  send: () => void,
): void {
  const replaceEntry = (newEntry: Entry) =>
    (state[name] = state[name].map((oldEntry, i) => (i === index ? newEntry : oldEntry)));
  const entryBefore = state[name][index]!;
  replaceEntry(entry);
  rollBackIfLost(() => {
    if (Object.is(state[name][index], entry)) replaceEntry(entryBefore);
  }, send);
}
