/** Files that the user takes away. In a browser saving is a download, and there is nothing left to share. */
import { later, pause } from '../waiting';

export interface Files {
  /** Writes UTF-8 text into the downloads folder, over a file of the same name. Gives the file's address. */
  save(name: string, text: string, type: string): Promise<string>;
  /** Opens the share sheet. Nobody learns what came of it. */
  share(address: string, sheet: { title: string; type: string }): void;
}

/** About so many characters are encoded in one go: a day's rows at once would hold the page up. */
const piece = 100_000;

async function blobOf(text: string, type: string): Promise<Blob> {
  const pieces: Blob[] = [];
  for (let from = 0; from < text.length;) {
    if (from) await pause();
    // Behind a line's end, so never inside a character.
    const to = text.indexOf('\n', from + piece) + 1 || text.length;
    pieces.push(new Blob([text.slice(from, to)]));
    from = to;
  }
  return new Blob(pieces, { type });
}

export const files = {
  async save(name, text, type) {
    const href = URL.createObjectURL(await blobOf(text, type));
    Object.assign(document.createElement('a'), { href, download: name }).click();
    // The browser reads it some time after the click.
    later(60_000, () => URL.revokeObjectURL(href));
    return href;
  },
  share: (_address, _sheet) => undefined,
} satisfies Files;
