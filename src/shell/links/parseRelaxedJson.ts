/**
 * Parses messages from devices: JSON that may also contain keys without quotes, single quotes and trailing commas.
 * Throws a `SyntaxError` for anything else, such as an expression, a word without quotes as a value, or text after the
 * value.
 */
export function parseRelaxedJson(text: string): unknown {
  try {
    // Most devices send strict JSON, and `JSON.parse` is faster than the parser below.
    return JSON.parse(text) as unknown;
  } catch {
    return parseRelaxed(text);
  }
}

const numberPattern = /-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
const namePattern = /[\p{L}_$][\p{L}\p{Nd}_$]*/uy;
const whitespace = /\s*/y;
const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', v: '\v', 0: '\0', '\n': '' };
/** How deep lists and objects may be nested. More than in the messages of any device, but without a stack overflow. */
const maxDepth = 500;

const [doubleQuote, singleQuote, comma, colon, openList, closeList, openRecord, closeRecord] = Array.from(
  `"',:[]{}`,
  character => character.charCodeAt(0),
);

// For speed, most of the text is read by character codes instead of regular expressions.
function parseRelaxed(text: string): unknown {
  let position = 0;
  let depth = 0;

  const fail = (): never => {
    throw new SyntaxError(`unreadable at ${position}`);
  };
  const matchPattern = (pattern: RegExp): string => {
    pattern.lastIndex = position;
    const found = pattern.exec(text)?.[0] ?? '';
    position += found.length;
    return found;
  };
  /** Skips white space, and returns the code of the next character. Returns `NaN` at the end of the text. */
  const peek = (): number => {
    let code = text.charCodeAt(position);
    // A space, a line feed, a carriage return or a tab.
    while (code === 32 || code === 10 || code === 13 || code === 9) code = text.charCodeAt(++position);
    // Other white space is rare, and needs the slower regular expression.
    if (code < 32 || code >= 128) {
      matchPattern(whitespace);
      code = text.charCodeAt(position);
    }
    return code;
  };
  /** Reads the comma or the closing bracket after an element. Returns whether another element follows. */
  const readSeparator = (end: number | undefined): boolean => {
    const code = peek();
    if (code !== comma && code !== end) fail();
    position++;
    if (code === end) return false;
    if (peek() !== end) return true;
    position++;
    return false;
  };

  function readValue(): unknown {
    const code = peek();
    // A digit or a minus sign.
    if ((code >= 48 && code <= 57) || code === 45) return readNumber();
    if (code === doubleQuote || code === singleQuote) return readString(code);
    if (code === openRecord || code === openList) {
      depth++;
      if (depth > maxDepth) fail();
      position++;
      const inner = code === openRecord ? readRecord() : readList();
      depth--;
      return inner;
    }
    const word = matchPattern(namePattern);
    if (word === 'true') return true;
    if (word === 'false') return false;
    if (word === 'null') return null;
    return fail();
  }

  function readNumber(): number {
    const start = position;
    let code = text.charCodeAt(position);
    let whole = 0;
    while (code >= 48 && code <= 57) {
      whole = whole * 10 + code - 48;
      code = text.charCodeAt(++position);
    }
    // Nearly all numbers that devices send are short and whole. A point (46) or an "e" (101, or 69 for "E") would
    // continue the number.
    if (position > start && position - start < 16 && code !== 46 && (code | 32) !== 101) return whole;
    position = start;
    const numberText = matchPattern(numberPattern);
    if (!numberText) fail();
    return Number(numberText);
  }

  function readString(quote: number): string {
    position++;
    const end = text.indexOf(quote === doubleQuote ? '"' : "'", position);
    if (end < 0) fail();
    const plain = text.slice(position, end);
    if (plain.includes('\\')) return readEscapedString(quote);
    position = end + 1;
    return plain;
  }

  function readEscapedString(quote: number): string {
    let result = '';
    for (;;) {
      const character = text[position++] ?? fail();
      if (character.charCodeAt(0) === quote) return result;
      if (character !== '\\') {
        result += character;
        continue;
      }
      const letter = text[position++] ?? fail();
      if (letter !== 'u' && letter !== 'x') {
        result += escapes[letter] ?? letter;
        continue;
      }
      const digitCount = letter === 'u' ? 4 : 2;
      const digits = text.slice(position, position + digitCount);
      position += digitCount;
      if (!/^(?:[\da-f]{4}|[\da-f]{2})$/i.test(digits)) fail();
      result += String.fromCharCode(parseInt(digits, 16));
    }
  }

  function readKey(): string {
    const code = peek();
    if (code === doubleQuote || code === singleQuote) return readString(code);
    // Most keys without quotes consist only of the letters a to z and A to Z.
    const start = position;
    let letter = code;
    while ((letter >= 97 && letter <= 122) || (letter >= 65 && letter <= 90)) letter = text.charCodeAt(++position);
    if (letter === colon && position > start) return text.slice(start, position);
    position = start;
    const name = matchPattern(namePattern);
    if (!name) fail();
    return name;
  }

  function readRecord(): Record<string, unknown> {
    const result: Record<string, unknown> = {};
    if (peek() === closeRecord) {
      position++;
      return result;
    }
    do {
      const name = readKey();
      if (peek() !== colon) fail();
      position++;
      const inner = readValue();
      // A normal assignment to this key would change the object's prototype.
      if (name === '__proto__')
        Object.defineProperty(result, name, { value: inner, enumerable: true, configurable: true, writable: true });
      else result[name] = inner;
    } while (readSeparator(closeRecord));
    return result;
  }

  function readList(): unknown[] {
    const result: unknown[] = [];
    if (peek() === closeList) {
      position++;
      return result;
    }
    do result.push(readValue());
    while (readSeparator(closeList));
    return result;
  }

  const result = readValue();
  if (!Number.isNaN(peek())) fail();
  return result;
}
