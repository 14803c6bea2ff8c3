/**
 * Reads what devices send: JSON, and besides it bare or single-quoted keys, single-quoted strings and trailing commas.
 * Anything else fails with a SyntaxError: a bare word as a value, an expression, text after the value.
 */

// Most devices send strict JSON, which the engine reads many times faster than any code of ours.
export function parseRelaxedJson(text: string): unknown {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return new Reader(text).whole();
  }
}

const space = /[\s\uFEFF]*/y;
const bareName = /[\p{L}_$][\p{L}\p{Nd}_$]*/uy;
const number = /-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
const plain = { '"': /[^"\\]*/y, "'": /[^'\\]*/y };
const words = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
]);
const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', v: '\v', 0: '\0', '\n': '' };
/** Deeper than any device nests, and far from the end of the engine's stack. */
const deepest = 500;

class Reader {
  private at = 0;
  private depth = 0;

  constructor(private readonly text: string) {}

  whole(): unknown {
    const value = this.value();
    if (this.next() !== undefined) this.fail();
    return value;
  }

  private fail(): never {
    throw new SyntaxError(`unreadable at ${this.at}`);
  }

  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0] ?? '';
    this.at += found.length;
    return found;
  }

  private next(): string | undefined {
    const code = this.text.charCodeAt(this.at);
    if (code <= 32 || code >= 128) this.take(space);
    return this.text[this.at];
  }

  private value(): unknown {
    const first = this.next();
    if (first === '{' || first === '[') {
      if (++this.depth > deepest) this.fail();
      this.at++;
      const value = first === '{' ? this.object() : this.array();
      this.depth--;
      return value;
    }
    if (first === '"' || first === "'") return this.string(first);
    const digits = this.take(number);
    if (digits) return Number(digits);
    const word = this.take(bareName);
    return words.has(word) ? words.get(word) : this.fail();
  }

  /** After an element: true when another may follow. */
  private more(end: string): boolean {
    const next = this.next();
    if (next !== ',' && next !== end) this.fail();
    this.at++;
    if (next === end) return false;
    if (this.next() !== end) return true;
    this.at++;
    return false;
  }

  private array(): unknown[] {
    const list: unknown[] = [];
    if (this.next() === ']') this.at++;
    else
      do list.push(this.value());
      while (this.more(']'));
    return list;
  }

  private object(): Record<string, unknown> {
    const record: Record<string, unknown> = {};
    if (this.next() === '}') this.at++;
    else
      do {
        const quote = this.next();
        const key = quote === '"' || quote === "'" ? this.string(quote) : this.take(bareName) || this.fail();
        if (this.next() !== ':') this.fail();
        this.at++;
        const value = this.value();
        // Plain data, also under the one name that an assignment would take for the prototype.
        if (key === '__proto__')
          Object.defineProperty(record, key, { value, enumerable: true, configurable: true, writable: true });
        else record[key] = value;
      } while (this.more('}'));
    return record;
  }

  private string(quote: '"' | "'"): string {
    this.at++;
    let text = this.take(plain[quote]);
    for (;;) {
      const mark = this.text[this.at++];
      if (mark === quote) return text;
      if (mark === undefined) this.fail();
      const letter = this.text[this.at++];
      if (letter === undefined) this.fail();
      if (letter === 'u' || letter === 'x') {
        const digits = this.text.slice(this.at, (this.at += letter === 'u' ? 4 : 2));
        if (!/^(?:[\da-f]{4}|[\da-f]{2})$/i.test(digits)) this.fail();
        text += String.fromCharCode(parseInt(digits, 16));
      } else text += escapes[letter] ?? letter;
      text += this.take(plain[quote]);
    }
  }
}
