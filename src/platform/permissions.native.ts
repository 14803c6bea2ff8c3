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
const androidApiLevel = Platform.OS === 'android' ? Platform.Version : 0;
const { ANDROID, IOS } = PERMISSIONS;

/** Android 12 ignores the question for the exact place alone. */
const locationPermissions = [ANDROID.ACCESS_FINE_LOCATION, ANDROID.ACCESS_COARSE_LOCATION];

const requiredPermissions: Record<PermissionName, Permission[]> = androidApiLevel
  ? {
      bluetooth: androidApiLevel >= 31 ? [ANDROID.BLUETOOTH_SCAN, ANDROID.BLUETOOTH_CONNECT] : [],
      location: locationPermissions,
      camera: [ANDROID.CAMERA],
      // The system's own picker hands over the chosen photo, and needs no permission for it.
      photos: [],
      nearbyWifi: androidApiLevel >= 33 ? [ANDROID.NEARBY_WIFI_DEVICES] : locationPermissions,
    }
  : { bluetooth: [], location: [IOS.LOCATION_WHEN_IN_USE], camera: [IOS.CAMERA], photos: [], nearbyWifi: [] };

interface RationaleModule extends TurboModule {
  shouldShowRequestRationale(permission: Permission): Promise<boolean>;
}
/** The library gives a reason only with the question for one permission alone, and Android 12 ignores that for the exact place. */
const needsExplanation = (permission: Permission) =>
  TurboModuleRegistry.getEnforcing<RationaleModule>('RNPermissions').shouldShowRequestRationale(permission);

const combineStatuses = (statuses: (PermissionStatus | undefined)[]): PermissionAnswer =>
  statuses.includes('blocked') ? 'never_ask_again' : statuses.includes('denied') ? 'denied' : 'granted';

export const permissions = {
  async ask(names, explain) {
    const phonePermissions = [...new Set(names.flatMap(name => requiredPermissions[name]))];
    // What belongs together is one question, and has one reason.
    const mayAsk =
      !explain ||
      !androidApiLevel ||
      !phonePermissions[0] ||
      !(await needsExplanation(phonePermissions[0])) ||
      (await explain());
    const requestOrCheck = mayAsk ? requestMultiple : checkMultiple;
    const statuses: Partial<Record<Permission, PermissionStatus>> = await requestOrCheck(phonePermissions);
    return names.map(name => combineStatuses(requiredPermissions[name].map(permission => statuses[permission])));
  },
  forBluetooth: androidApiLevel >= 31 ? ['bluetooth'] : androidApiLevel >= 23 ? ['location'] : [],
} satisfies Permissions;
