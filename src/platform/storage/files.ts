/** Files that the user takes away. In a browser saving is a download, and there is nothing left to share. */
export interface Files {
  /** Writes UTF-8 text into the downloads folder, over a file of the same name. Gives the file's address. */
  save(name: string, text: string, type: string): Promise<string>;
  /** Opens the share sheet. Nobody learns what came of it. */
  share(address: string, sheet: { title: string; type: string }): void;
}

export const files = {
  async save(name, text, type) {
    const href = URL.createObjectURL(new Blob([text], { type }));
    Object.assign(document.createElement('a'), { href, download: name }).click();
    // The browser reads it some time after the click.
    setTimeout(() => URL.revokeObjectURL(href), 60_000);
    return href;
  },
  share: (_address, _sheet) => undefined,
} satisfies Files;
