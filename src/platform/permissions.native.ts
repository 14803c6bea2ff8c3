/** What the user must allow before the app may use a part of the phone. */
import { Platform, type TurboModule, TurboModuleRegistry } from 'react-native';
import {
  checkMultiple,
  type Permission,
  PERMISSIONS,
  type PermissionStatus,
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

interface Asker extends TurboModule {
  shouldShowRequestRationale(permission: Permission): Promise<boolean>;
}
/** The library gives a reason only with the question for one permission alone, and Android 12 ignores that for the exact place. */
const wantsReason = (permission: Permission) =>
  TurboModuleRegistry.getEnforcing<Asker>('RNPermissions').shouldShowRequestRationale(permission);

const worst = (statuses: (PermissionStatus | undefined)[]): PermissionAnswer =>
  statuses.includes('blocked') ? 'never_ask_again' : statuses.includes('denied') ? 'denied' : 'granted';

export const permissions = {
  async ask(names, explain) {
    const wanted = [...new Set(names.flatMap(name => guards[name]))];
    // What belongs together is one question, and has one reason.
    const isReady = !explain || !level || !wanted[0] || !(await wantsReason(wanted[0])) || (await explain());
    const find = isReady ? requestMultiple : checkMultiple;
    const statuses: Partial<Record<Permission, PermissionStatus>> = await find(wanted);
    return names.map(name => worst(guards[name].map(permission => statuses[permission])));
  },
  forBluetooth: level >= 31 ? ['bluetooth'] : level >= 23 ? ['location'] : [],
} satisfies Permissions;
