/** The log of everything that the app and other clients have sent to the sandbox. `GET /sandbox/log` returns it. */

/** When the log is longer, the oldest entries are deleted. Even long tests stay far below this number. */
const MAX_ENTRIES = 200_000;

export class Log {
  #entries: object[] = [];

  add(entry: object) {
    // Delete many old entries at once, so that adding an entry stays cheap.
    if (this.#entries.length >= MAX_ENTRIES * 1.1) this.#entries = this.#entries.slice(-MAX_ENTRIES);
    this.#entries.push({ ...entry, at: Date.now() });
  }

  getEntries() {
    return this.#entries.slice(-MAX_ENTRIES);
  }

  clear() {
    this.#entries = [];
  }
}
