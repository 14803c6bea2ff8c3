/**
 * Route parameters must be plain data for the navigator, but screens also pass functions to other screens and to the buttons
 * of their header. `packParams` replaces each function by a token, and `unpackParams` restores it.
 */
const functionsByToken = new WeakMap<object, unknown>();

function toToken(value: unknown): unknown {
  if (typeof value !== 'function') return value;
  const token = {};
  functionsByToken.set(token, value);
  return token;
}
function fromToken(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  return functionsByToken.get(value) ?? value;
}

function mapParams<P extends object | undefined>(params: P, convert: (value: unknown) => unknown): P {
  if (!params) return params;
  const convertedEntries = Object.entries(params).map(([name, value]) => [name, convert(value)]);
  return Object.fromEntries(convertedEntries) as P;
}

export const packParams = <P extends object | undefined>(params: P): P => mapParams(params, toToken);
export const unpackParams = <P extends object | undefined>(params: P): P => mapParams(params, fromToken);
