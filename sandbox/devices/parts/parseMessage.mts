/** Parses messages from the app. They are JSON, but keys and strings can be without quotes or in single quotes. */

export type Message = Record<string, unknown>;

const tokenPattern = /\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[{}[\],:]|[^\s{}[\],:"']+)/sy;
const escapedCharacters: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' };
const literals: Record<string, unknown> = { true: true, false: false, null: null };

/** Returns `undefined` if the text isn't a valid object. */
export function parseMessage(text: string): Message | undefined {
  try {
    const tokens = tokenize(text).toReversed();
    const value = parseValue(tokens);
    return !tokens.length && value instanceof Object && !Array.isArray(value) ? (value as Message) : undefined;
  } catch {
    return undefined;
  }
}

function tokenize(text: string) {
  const tokens: string[] = [];
  const end = text.trimEnd().length;
  for (tokenPattern.lastIndex = 0; tokenPattern.lastIndex < end;) tokens.push(tokenPattern.exec(text)![1]!);
  return tokens;
}

/** Removes the next value from the tokens and returns it. The tokens are in reverse order. */
function parseValue(tokens: string[]): unknown {
  const token = tokens.pop()!;
  if (token !== '{' && token !== '[') {
    const text = unquote(token);
    if (/^["']/.test(token)) return text;
    return Object.hasOwn(literals, text) ? literals[text] : Number.isNaN(Number(text)) ? text : Number(text);
  }
  const end = token === '{' ? '}' : ']';
  const items: [string, unknown][] = [];
  while (tokens.at(-1) !== end) {
    const key = token === '{' ? unquote(tokens.pop()!) : '';
    if (token === '{' && tokens.pop() !== ':') throw new SyntaxError('no colon');
    items.push([key, parseValue(tokens)]);
    if (tokens.at(-1) === ',') tokens.pop();
    else if (tokens.at(-1) !== end) throw new SyntaxError('no comma');
  }
  tokens.pop();
  return token === '{' ? Object.fromEntries(items) : items.map(([, value]) => value);
}

function unquote(token: string) {
  if (/^[{}[\],:]/.test(token)) throw new SyntaxError('no value');
  if (!/^["']/.test(token)) return token;
  return token
    .slice(1, -1)
    .replace(/\\(?:u([0-9a-f]{4})|(.))/gis, (_, code: string | undefined, character: string) =>
      code ? String.fromCharCode(parseInt(code, 16)) : (escapedCharacters[character] ?? character),
    );
}
