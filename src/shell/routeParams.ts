/**
 * A route's parameters as the navigator wants them: plain data. A function that a screen gives to another one, or to the
 * buttons of its header, stands beside them, and goes when they go.
 */
const functionsByToken = new WeakMap<object, unknown>();

function toToken(value: unknown): unknown {
  if (typeof value !== 'function') return value;
  const token = {};
  functionsByToken.set(token, value);
  return token;
}
const fromToken = (value: unknown): unknown =>
  typeof value === 'object' && value ? (functionsByToken.get(value) ?? value) : value;

const mapParams = <P extends object | undefined>(params: P, convert: (value: unknown) => unknown): P =>
  params && (Object.fromEntries(Object.entries(params).map(([name, value]) => [name, convert(value)])) as P);

/** For the navigator. */
export const packParams = <P extends object | undefined>(params: P): P => mapParams(params, toToken);
/** As they were given. */
export const unpackParams = <P extends object | undefined>(params: P): P => mapParams(params, fromToken);
