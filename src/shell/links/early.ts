/**
 * What a screen shows before its device has reported it goes back when the command for it is lost: on a line that is down,
 * after a vain wait for the broker, on one that dies before the answer, in a Bluetooth write that fails. Covered are the
 * commands that `send` gives before it returns, and what waits for the broker since then; none that are given after an
 * `await` or by a timer.
 */
type TakeBack = (() => void) & { waits?: Waits };
/** The order has to wait for its line; or it leaves now, after such a wait. */
type Waits = (isWaiting: boolean) => void;

let belongingTo: TakeBack | undefined;

/** For whoever sends, asked before the first `await`: what to do if this text is lost. */
export const ifThisIsLost = (): TakeBack | undefined => belongingTo;

/** Takes back, once, if any command that `send` gives is lost. */
export function ifLost(takeBack: () => void, send: () => void, waits?: Waits): void {
  const outer = belongingTo;
  let isBack = false;
  const lost = () => {
    if (isBack) return;
    isBack = true;
    takeBack();
    outer?.();
  };
  belongingTo = Object.assign(lost, { waits: waits ?? outer?.waits });
  try {
    send();
  } finally {
    belongingTo = outer;
  }
}

/** Writes a setting as it will be, and gives the command for it. */
export function showEarly<T extends object>(state: T, changes: Partial<T>, send: () => void): void {
  const names = Object.keys(changes) as (keyof T)[];
  const before = names.map(name => [name, state[name]] as const);
  Object.assign(state, changes);
  ifLost(() => {
    for (const [name, value] of before) if (Object.is(state[name], changes[name])) state[name] = value;
  }, send);
}

/**
 * The same for one entry of a list. `showEarly` with a new list would not do: once another entry is changed too, the list is
 * no longer the one that it knows, and what was lost would stay in there for the next command to take along.
 */
export function showEntryEarly<Name extends string, Entry>(
  state: Record<Name, readonly Entry[]>,
  name: Name,
  place: number,
  entry: Entry,
  send: () => void,
): void {
  const put = (now: Entry) => (state[name] = state[name].map((old, at) => (at === place ? now : old)));
  const before = state[name][place]!;
  put(entry);
  ifLost(() => {
    if (Object.is(state[name][place], entry)) put(before);
  }, send);
}
