/** The phone itself, as far as the app asks for it. */
import { reloadAppAsync } from 'expo';
import { getLocales } from 'expo-localization';
import * as Device from 'expo-device';
import { Linking, Platform } from 'react-native';

import type { Phone } from './phone';

export const phone = {
  languages: () => getLocales().map(locale => locale.languageTag),
  brand: () => Device.brand ?? '',
  osVersion: Number.parseFloat(String(Platform.Version)),
  open: url => (url === 'app-settings:' ? Linking.openSettings() : Linking.openURL(url).then(() => undefined)),
  restart: () => void reloadAppAsync(),
} satisfies Phone;
