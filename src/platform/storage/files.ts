/** Files that the user takes away. In a browser saving is a download, and there is nothing left to share. */
import { runAfter, pause } from '../timers';

export interface Files {
  /** Writes UTF-8 text into the downloads folder, over a file of the same name. Gives the file's address. */
  save(name: string, text: string, type: string): Promise<string>;
  /** Opens the share sheet. Nobody learns what came of it. */
  share(address: string, sheet: { title: string; type: string }): void;
}

/** About so many characters are encoded in one go: a day's rows at once would hold the page up. */
const minChunkLength = 100_000;

async function createBlob(text: string, type: string): Promise<Blob> {
  const chunks: Blob[] = [];
  for (let start = 0; start < text.length;) {
    if (start) await pause();
    // Behind a line's end, so never inside a character.
    const end = text.indexOf('\n', start + minChunkLength) + 1 || text.length;
    chunks.push(new Blob([text.slice(start, end)]));
    start = end;
  }
  return new Blob(chunks, { type });
}

export const files = {
  async save(name, text, type) {
    const href = URL.createObjectURL(await createBlob(text, type));
    Object.assign(document.createElement('a'), { href, download: name }).click();
    // The browser reads it some time after the click.
    runAfter(60_000, () => URL.revokeObjectURL(href));
    return href;
  },
  share: (_address, _sheet) => undefined,
} satisfies Files;
