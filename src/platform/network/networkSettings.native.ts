/** The phone's own page for its radios. An iPhone lets an app open only the app's own page. */
import { Linking, Platform } from 'react-native';

import type { OpenNetworkSettings } from './networkSettings';

const pages = { wifi: 'android.settings.WIFI_SETTINGS', bluetooth: 'android.settings.BLUETOOTH_SETTINGS' };

export const openNetworkSettings: OpenNetworkSettings = radio => {
  const opening = Platform.OS === 'android' ? Linking.sendIntent(pages[radio]) : Linking.openSettings();
  opening.catch((error: unknown) => console.log('network settings', error));
};
