/** Saves and shares exported files. */
import { File, Paths } from 'expo-file-system';
import { shareAsync } from 'expo-sharing';
import { Platform } from 'react-native';

import PhoneDownloads from '../../../modules/phone-downloads';
import type { Files } from './files';

/**
 * On an iPhone, the user finds the app's documents in the Files app. On Android, the user gets a copy in the downloads
 * folder, and only the share sheet needs the original, which the system may delete from the cache.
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
  share: (url, { title, type }) => void shareAsync(url, { dialogTitle: title, mimeType: type }).catch(() => undefined),
} satisfies Files;
