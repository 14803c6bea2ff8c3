/** Saves and shares exported files. In a browser, saving starts a download, and sharing does nothing. */
import { runAfter, letAppRespond } from '../timers';

export interface Files {
  /** Writes UTF-8 text to the downloads folder and replaces a file of the same name. Resolves to the file's URL. */
  save(name: string, text: string, type: string): Promise<string>;
  /** Opens the share sheet. The app doesn't learn whether the user has shared the file. */
  share(url: string, sheet: { title: string; type: string }): void;
}

/**
 * The approximate length of the chunks in which long texts are encoded, in characters. Encoding a whole day's log at
 * once would block the page.
 */
const minChunkLength = 100_000;

async function createBlob(text: string, type: string): Promise<Blob> {
  const chunks: Blob[] = [];
  for (let start = 0; start < text.length;) {
    if (start) await letAppRespond();
    // Chunks end after a line break, so that no character is split.
    const lineBreak = text.indexOf('\n', start + minChunkLength);
    const end = lineBreak < 0 ? text.length : lineBreak + 1;
    chunks.push(new Blob([text.slice(start, end)]));
    start = end;
  }
  return new Blob(chunks, { type });
}

export const files = {
  async save(name, text, type) {
    const href = URL.createObjectURL(await createBlob(text, type));
    Object.assign(document.createElement('a'), { href, download: name }).click();
    // The browser reads the data only some time after the click.
    runAfter(60_000, () => URL.revokeObjectURL(href));
    return href;
  },
  share: (_url, _sheet) => undefined,
} satisfies Files;
