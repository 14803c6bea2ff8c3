/** Files that the user takes away. */
import { File, Paths } from 'expo-file-system';
import { shareAsync } from 'expo-sharing';
import { Platform } from 'react-native';

import PhoneDownloads from '../../../modules/phone-downloads';
import type { Files } from './files';

/**
 * An iPhone's Files app shows the app's documents. Android's downloads take a copy, and only the share sheet reads the
 * original, which the system may clear away.
 */
const folder = Platform.OS === 'ios' ? Paths.document : Paths.cache;

export const files = {
  async save(name, text, type) {
    const file = new File(folder, name);
    file.create({ overwrite: true });
    await file.write(text);
    await PhoneDownloads?.save(name, type, file.uri);
    return file.uri;
  },
  share: (address, { title, type }) =>
    void shareAsync(address, { dialogTitle: title, mimeType: type }).catch(() => undefined),
} satisfies Files;
