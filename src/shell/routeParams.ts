/**
 * A route's parameters as the navigator wants them: plain data. A function that a screen gives to another one, or to the
 * buttons of its header, stands beside them, and goes when they go.
 */
const functions = new WeakMap<object, unknown>();

function tokenFor(value: unknown): unknown {
  if (typeof value !== 'function') return value;
  const token = {};
  functions.set(token, value);
  return token;
}
const behind = (value: unknown): unknown =>
  typeof value === 'object' && value ? (functions.get(value) ?? value) : value;

const changed = <P extends object | undefined>(params: P, change: (value: unknown) => unknown): P =>
  params && (Object.fromEntries(Object.entries(params).map(([name, value]) => [name, change(value)])) as P);

/** For the navigator. */
export const packed = <P extends object | undefined>(params: P): P => changed(params, tokenFor);
/** As they were given. */
export const unpacked = <P extends object | undefined>(params: P): P => changed(params, behind);
