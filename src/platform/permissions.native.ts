/** What the user must allow before the app may use a part of the phone. */
import { Platform } from 'react-native';
import {
  type Permission,
  PERMISSIONS,
  type PermissionStatus,
  request,
  requestMultiple,
} from 'react-native-permissions';

import type { Permissions } from './permissions';
import type { PermissionAnswer, PermissionName } from './phoneWire';

/** Android's API level; an iPhone asks by itself when its Bluetooth or network is first used. */
const level = Platform.OS === 'android' ? Platform.Version : 0;
const { ANDROID, IOS } = PERMISSIONS;

/** Android 12 ignores the question for the exact place alone. */
const place = [ANDROID.ACCESS_FINE_LOCATION, ANDROID.ACCESS_COARSE_LOCATION];

const guards: Record<PermissionName, Permission[]> = level
  ? {
      bluetooth: level >= 31 ? [ANDROID.BLUETOOTH_SCAN, ANDROID.BLUETOOTH_CONNECT] : [],
      location: place,
      camera: [ANDROID.CAMERA],
      // The system's own picker hands over the chosen photo, and needs no permission for it.
      photos: [],
      nearbyWifi: level >= 33 ? [ANDROID.NEARBY_WIFI_DEVICES] : place,
    }
  : { bluetooth: [], location: [IOS.LOCATION_WHEN_IN_USE], camera: [IOS.CAMERA], photos: [], nearbyWifi: [] };

const worst = (statuses: (PermissionStatus | undefined)[]): PermissionAnswer =>
  statuses.includes('blocked') ? 'never_ask_again' : statuses.includes('denied') ? 'denied' : 'granted';

export const permissions = {
  async ask(names, explain) {
    const wanted = [...new Set(names.flatMap(name => guards[name]))];
    // What belongs together is one question. After a "no" the rest would only bring it again.
    if (explain && wanted[0]) {
      const first = await request(wanted[0], explain);
      if (first !== 'granted') return names.map(() => worst([first]));
    }
    const statuses: Partial<Record<Permission, PermissionStatus>> = await requestMultiple(wanted);
    return names.map(name => worst(guards[name].map(permission => statuses[permission])));
  },
  forBluetooth: level >= 31 ? ['bluetooth'] : level >= 23 ? ['location'] : [],
} satisfies Permissions;
