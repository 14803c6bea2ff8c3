/**
 * Lets screens pass functions as route parameters, although the navigator accepts only plain data. `packParams`
 * replaces each function with an empty object, the token, and `unpackParams` restores the function.
 */
const functionsByToken = new WeakMap<object, unknown>();

function replaceFunction(value: unknown): unknown {
  if (typeof value !== 'function') return value;
  const token = {};
  functionsByToken.set(token, value);
  return token;
}
function restoreFunction(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  return functionsByToken.get(value) ?? value;
}

function convertParams<P extends object | undefined>(params: P, convert: (value: unknown) => unknown): P {
  if (!params) return params;
  const convertedEntries = Object.entries(params).map(([name, value]) => [name, convert(value)]);
  return Object.fromEntries(convertedEntries) as P;
}

export const packParams = <P extends object | undefined>(params: P): P => convertParams(params, replaceFunction);
export const unpackParams = <P extends object | undefined>(params: P): P => convertParams(params, restoreFunction);
