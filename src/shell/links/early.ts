/** What a screen shows before its device has reported it goes back when the command for it never reached the broker. */
type TakeBack = () => void;

let belongingTo: TakeBack | undefined;

/** For whoever sends: what to do if this text is lost. */
export const ifThisIsLost = (): TakeBack | undefined => belongingTo;

/** For whoever sends later what was asked for now. */
export function belonging(to: TakeBack | undefined, send: () => void): void {
  const outer = belongingTo;
  belongingTo = to;
  try {
    send();
  } finally {
    belongingTo = outer;
  }
}

/** Takes back, once, if any command that `send` gives is lost: at once, after a vain wait for the broker, or on a dead line. */
export function ifLost(takeBack: TakeBack, send: () => void): void {
  const outer = belongingTo;
  let isBack = false;
  belonging(() => {
    if (isBack) return;
    isBack = true;
    takeBack();
    outer?.();
  }, send);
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
