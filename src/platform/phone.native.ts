/** Reads the phone's languages, brand and system version, opens links, and restarts the app. */
import { reloadAppAsync } from 'expo';
import { getLocales } from 'expo-localization';
import * as Device from 'expo-device';
import { Linking, Platform } from 'react-native';

import type { Phone } from './phone';

export const phone = {
  languages: () => getLocales().map(locale => locale.languageTag),
  brand: () => Device.brand ?? '',
  osVersion: Number.parseFloat(String(Platform.Version)),
  openUrl: url => (url === 'app-settings:' ? Linking.openSettings() : Linking.openURL(url).then(() => undefined)),
  restartApp: () => void reloadAppAsync(),
} satisfies Phone;
