/**
 * Opens the system settings for Wi-Fi, Bluetooth or location. On an iPhone, an app can only open its own page there.
 */
import { Linking, Platform } from 'react-native';

import type { OpenNetworkSettings } from './openNetworkSettings';

const settingsIntents = {
  wifi: 'android.settings.WIFI_SETTINGS',
  bluetooth: 'android.settings.BLUETOOTH_SETTINGS',
  location: 'android.settings.LOCATION_SOURCE_SETTINGS',
};

export const openNetworkSettings: OpenNetworkSettings = page => {
  const opening = Platform.OS === 'android' ? Linking.sendIntent(settingsIntents[page]) : Linking.openSettings();
  opening.catch((error: unknown) => console.log('network settings', error));
};
