/**
 * Reads what devices send: JSON, and besides it bare or single-quoted keys, single-quoted strings and trailing commas.
 * Anything else fails with a SyntaxError: a bare word as a value, an expression, text after the value.
 */
export function parseRelaxedJson(text: string): unknown {
  try {
    // Most devices send strict JSON, which the engine reads faster than any code of ours.
    return JSON.parse(text) as unknown;
  } catch {
    return read(text);
  }
}

const number = /-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
const bareName = /[\p{L}_$][\p{L}\p{Nd}_$]*/uy;
const space = /\s*/y;
const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', v: '\v', 0: '\0', '\n': '' };
/** Deeper than any device nests, and far from the end of the engine's stack. */
const deepest = 500;

const [doubleQuote, singleQuote, comma, colon, openList, closeList, openRecord, closeRecord] = Array.from(
  `"',:[]{}`,
  mark => mark.charCodeAt(0),
);

// Character codes and slices instead of patterns wherever most of the text goes through.
function read(text: string): unknown {
  let at = 0;
  let depth = 0;

  const fail = (): never => {
    throw new SyntaxError(`unreadable at ${at}`);
  };
  const take = (pattern: RegExp): string => {
    pattern.lastIndex = at;
    const found = pattern.exec(text)?.[0] ?? '';
    at += found.length;
    return found;
  };
  /** The code of the next character that is no white space; NaN at the end. */
  const next = (): number => {
    let code = text.charCodeAt(at);
    while (code === 32 || code === 10 || code === 13 || code === 9) code = text.charCodeAt(++at);
    if (code < 32 || code >= 128) {
      take(space);
      code = text.charCodeAt(at);
    }
    return code;
  };
  /** After an element: true when another follows. */
  const more = (end: number | undefined): boolean => {
    const code = next();
    if (code !== comma && code !== end) fail();
    at++;
    if (code === end) return false;
    if (next() !== end) return true;
    at++;
    return false;
  };

  function value(): unknown {
    const code = next();
    if ((code >= 48 && code <= 57) || code === 45) return numeral();
    if (code === doubleQuote || code === singleQuote) return string(code);
    if (code === openRecord || code === openList) {
      if (++depth > deepest) fail();
      at++;
      const inner = code === openRecord ? record() : list();
      depth--;
      return inner;
    }
    const word = take(bareName);
    return word === 'true' ? true : word === 'false' ? false : word === 'null' ? null : fail();
  }

  function numeral(): number {
    const start = at;
    let code = text.charCodeAt(at);
    let whole = 0;
    while (code >= 48 && code <= 57) {
      whole = whole * 10 + code - 48;
      code = text.charCodeAt(++at);
    }
    // Short and whole: nearly all of what devices send.
    if (at > start && at - start < 16 && code !== 46 && (code | 32) !== 101) return whole;
    at = start;
    return Number(take(number) || fail());
  }

  function string(quote: number): string {
    const end = text.indexOf(quote === doubleQuote ? '"' : "'", ++at);
    if (end < 0) fail();
    const plain = text.slice(at, end);
    if (plain.includes('\\')) return escapedString(quote);
    at = end + 1;
    return plain;
  }

  function escapedString(quote: number): string {
    let result = '';
    for (;;) {
      const mark = text[at++];
      if (mark === undefined) fail();
      if (mark !== '\\') {
        if (mark!.charCodeAt(0) === quote) return result;
        result += mark;
        continue;
      }
      const letter = text[at++] ?? fail();
      if (letter !== 'u' && letter !== 'x') {
        result += escapes[letter] ?? letter;
        continue;
      }
      const digits = text.slice(at, (at += letter === 'u' ? 4 : 2));
      if (!/^(?:[\da-f]{4}|[\da-f]{2})$/i.test(digits)) fail();
      result += String.fromCharCode(parseInt(digits, 16));
    }
  }

  function key(): string {
    const code = next();
    if (code === doubleQuote || code === singleQuote) return string(code);
    const start = at;
    let letter = code;
    while ((letter >= 97 && letter <= 122) || (letter >= 65 && letter <= 90)) letter = text.charCodeAt(++at);
    if (letter === colon && at > start) return text.slice(start, at);
    at = start;
    return take(bareName) || fail();
  }

  function record(): Record<string, unknown> {
    const result: Record<string, unknown> = {};
    if (next() === closeRecord) {
      at++;
      return result;
    }
    do {
      const name = key();
      if (next() !== colon) fail();
      at++;
      const inner = value();
      // Plain data, also under the one name that an assignment would take for the prototype.
      if (name === '__proto__')
        Object.defineProperty(result, name, { value: inner, enumerable: true, configurable: true, writable: true });
      else result[name] = inner;
    } while (more(closeRecord));
    return result;
  }

  function list(): unknown[] {
    const result: unknown[] = [];
    if (next() === closeList) at++;
    else
      do result.push(value());
      while (more(closeList));
    return result;
  }

  const result = value();
  if (!Number.isNaN(next())) fail();
  return result;
}
