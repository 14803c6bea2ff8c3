/** All that reached the sandbox, in order; the oldest entries give way. */

/** A long test of a large home stays far below. */
const LIMIT = 200_000;

export class Log {
  #entries: object[] = [];

  add(entry: object) {
    // Cutting many at once keeps the cost of each entry small.
    if (this.#entries.length >= LIMIT * 1.1) this.#entries = this.#entries.slice(-LIMIT);
    this.#entries.push({ ...entry, at: Date.now() });
  }

  read() {
    return this.#entries.slice(-LIMIT);
  }

  clear() {
    this.#entries = [];
  }
}
