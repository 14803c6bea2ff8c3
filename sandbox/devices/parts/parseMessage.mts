/**
 * Parses messages from the app. They look like JSON, but their keys and strings can have single quotes or no quotes.
 */

export type Message = Record<string, unknown>;

/** Matches a text in quotes, a punctuation mark, or a word or number without quotes. Skips spaces before it. */
const tokenPattern = /\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[{}[\],:]|[^\s{}[\],:"']+)/sy;
const escapedCharacters: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' };
const literals: Record<string, unknown> = { true: true, false: false, null: null };

/** Returns `undefined` if the text isn't a valid object. */
export function parseMessage(text: string): Message | undefined {
  try {
    const tokens = tokenize(text).toReversed();
    const value = parseValue(tokens);
    const isObject = value instanceof Object && !Array.isArray(value);
    return isObject && !tokens.length ? (value as Message) : undefined;
  } catch {
    return undefined;
  }
}

/** Splits the text into tokens. Throws an error if the text has a quote without a matching one. */
function tokenize(text: string) {
  const tokens: string[] = [];
  const end = text.trimEnd().length;
  // After each match, `exec` moves `lastIndex` to the end of the token.
  tokenPattern.lastIndex = 0;
  while (tokenPattern.lastIndex < end) {
    const match = tokenPattern.exec(text);
    if (!match) throw new SyntaxError('no closing quote');
    tokens.push(match[1]!);
  }
  return tokens;
}

/** Removes the next value from the end of `tokens`, and returns the value. The tokens are in reverse order. */
function parseValue(tokens: string[]): unknown {
  const token = tokens.pop()!;
  if (token === '{') return parseObject(tokens);
  if (token === '[') return parseArray(tokens);
  const text = unquote(token);
  const isQuoted = text !== token;
  return isQuoted ? text : convertLiteral(text);
}

/** Parses an object whose opening bracket was already removed from `tokens`. */
function parseObject(tokens: string[]) {
  const entries: [string, unknown][] = [];
  parseItems(tokens, '}', () => {
    const key = unquote(tokens.pop()!);
    if (tokens.pop() !== ':') throw new SyntaxError('no colon');
    entries.push([key, parseValue(tokens)]);
  });
  return Object.fromEntries(entries);
}

/** Parses a list whose opening bracket was already removed from `tokens`. */
function parseArray(tokens: string[]) {
  const items: unknown[] = [];
  parseItems(tokens, ']', () => items.push(parseValue(tokens)));
  return items;
}

/** Calls `parseItem` until the next token is the closing bracket `end`, and removes that bracket. */
function parseItems(tokens: string[], end: string, parseItem: () => void) {
  while (tokens.at(-1) !== end) {
    parseItem();
    if (tokens.at(-1) === ',') tokens.pop();
    else if (tokens.at(-1) !== end) throw new SyntaxError('no comma');
  }
  tokens.pop();
}

/** Converts a value without quotes to a boolean, null or a number. Any other word stays a string. */
function convertLiteral(text: string) {
  if (Object.hasOwn(literals, text)) return literals[text];
  return Number.isNaN(Number(text)) ? text : Number(text);
}

/** Removes the quotes of a text, and replaces escape sequences such as `\n` and `\u00b0`. */
function unquote(token: string) {
  const isPunctuation = /^[{}[\],:]/.test(token);
  if (isPunctuation) throw new SyntaxError('no value');
  const isQuoted = /^["']/.test(token);
  if (!isQuoted) return token;
  return token
    .slice(1, -1)
    .replace(/\\(?:u([0-9a-f]{4})|(.))/gis, (_, code: string | undefined, character: string) =>
      code ? String.fromCharCode(parseInt(code, 16)) : (escapedCharacters[character] ?? character),
    );
}
