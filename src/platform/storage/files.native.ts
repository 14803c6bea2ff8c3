/** Files that the user takes away. The folder is the app's own: no permission is needed, and the share sheet leads out. */
import { Directory, File, Paths } from 'expo-file-system';
import { shareAsync } from 'expo-sharing';

import type { Files } from './files';

export const files = {
  async save(name, text, _type) {
    const downloads = new Directory(Paths.document, 'Downloads');
    downloads.create({ idempotent: true });
    const file = new File(downloads, name);
    file.create({ overwrite: true });
    await file.write(text);
    return file.uri;
  },
  share: (address, { title, type }) =>
    void shareAsync(address, { dialogTitle: title, mimeType: type }).catch(() => undefined),
} satisfies Files;
