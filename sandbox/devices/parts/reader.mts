/** Reads what apps send to modules: JSON, also with bare keys, bare words as values and single quotes. */

export type Heard = Record<string, unknown>;

const token = /\s*("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[{}[\],:]|[^\s{}[\],:"']+)/sy;
const escapes: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f' };
const words: Record<string, unknown> = { true: true, false: false, null: null };

/** The object that the text holds, or undefined when it holds none. */
export function read(text: string): Heard | undefined {
  try {
    const rest = split(text).toReversed();
    const value = take(rest);
    return !rest.length && value instanceof Object && !Array.isArray(value) ? (value as Heard) : undefined;
  } catch {
    return undefined;
  }
}

function split(text: string) {
  const tokens: string[] = [];
  const end = text.trimEnd().length;
  for (token.lastIndex = 0; token.lastIndex < end;) tokens.push(token.exec(text)![1]!);
  return tokens;
}

/** Takes one value off the end of `rest`, which holds the tokens from the last to the first. */
function take(rest: string[]): unknown {
  const first = rest.pop()!;
  if (first !== '{' && first !== '[') {
    const text = plain(first);
    if (/^["']/.test(first)) return text;
    return Object.hasOwn(words, text) ? words[text] : Number.isNaN(Number(text)) ? text : Number(text);
  }
  const end = first === '{' ? '}' : ']';
  const items: [string, unknown][] = [];
  while (rest.at(-1) !== end) {
    const key = first === '{' ? plain(rest.pop()!) : '';
    if (first === '{' && rest.pop() !== ':') throw new SyntaxError('no colon');
    items.push([key, take(rest)]);
    if (rest.at(-1) === ',') rest.pop();
    else if (rest.at(-1) !== end) throw new SyntaxError('no comma');
  }
  rest.pop();
  return first === '{' ? Object.fromEntries(items) : items.map(([, value]) => value);
}

function plain(word: string) {
  if (/^[{}[\],:]/.test(word)) throw new SyntaxError('no value');
  if (!/^["']/.test(word)) return word;
  return word
    .slice(1, -1)
    .replace(/\\(?:u([0-9a-f]{4})|(.))/gis, (_, code: string | undefined, mark: string) =>
      code ? String.fromCharCode(parseInt(code, 16)) : (escapes[mark] ?? mark),
    );
}
