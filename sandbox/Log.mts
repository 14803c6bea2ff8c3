/** All that reached the sandbox, in order; the oldest entries give way. */

/** A long test of a large home stays far below. */
const MAX_ENTRIES = 200_000;

export class Log {
  #entries: object[] = [];

  add(entry: object) {
    // Cutting many at once keeps the cost of each entry small.
    if (this.#entries.length >= MAX_ENTRIES * 1.1) this.#entries = this.#entries.slice(-MAX_ENTRIES);
    this.#entries.push({ ...entry, at: Date.now() });
  }

  read() {
    return this.#entries.slice(-MAX_ENTRIES);
  }

  clear() {
    this.#entries = [];
  }
}
