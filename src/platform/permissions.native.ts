/** Asks the user for permissions such as Bluetooth, location and camera. */
import { Platform, type TurboModule, TurboModuleRegistry } from 'react-native';
import {
  checkMultiple,
  type Permission,
  PERMISSIONS,
  type PermissionStatus,
  requestMultiple,
} from 'react-native-permissions';

import type { Permissions } from './permissions';
import type { PermissionAnswer, PermissionName } from './phoneProtocol';

/** 0 on an iPhone, which asks for Bluetooth and local network access by itself at the first use. */
const androidApiLevel = Platform.OS === 'android' ? Platform.Version : 0;
const { ANDROID, IOS } = PERMISSIONS;

/** Android 12 ignores a request for the precise location that doesn't include the approximate one. */
const locationPermissions = [ANDROID.ACCESS_FINE_LOCATION, ANDROID.ACCESS_COARSE_LOCATION];

const requiredPermissions: Record<PermissionName, Permission[]> = androidApiLevel
  ? {
      bluetooth: androidApiLevel >= 31 ? [ANDROID.BLUETOOTH_SCAN, ANDROID.BLUETOOTH_CONNECT] : [],
      location: locationPermissions,
      camera: [ANDROID.CAMERA],
      // The system's photo picker needs no permission.
      photos: [],
      nearbyWifi: androidApiLevel >= 33 ? [ANDROID.NEARBY_WIFI_DEVICES] : locationPermissions,
    }
  : { bluetooth: [], location: [IOS.LOCATION_WHEN_IN_USE], camera: [IOS.CAMERA], photos: [], nearbyWifi: [] };

interface RationaleModule extends TurboModule {
  shouldShowRequestRationale(permission: Permission): Promise<boolean>;
}
/**
 * Whether Android wants the app to explain why it needs the permission. Asks the native module directly: the library
 * shows explanations only in a request for a single permission, but the location needs a request for two.
 */
const needsExplanation = (permission: Permission) =>
  TurboModuleRegistry.getEnforcing<RationaleModule>('RNPermissions').shouldShowRequestRationale(permission);

function combineStatuses(statuses: (PermissionStatus | undefined)[]): PermissionAnswer {
  if (statuses.includes('blocked')) return 'never_ask_again';
  return statuses.includes('denied') ? 'denied' : 'granted';
}

function findBluetoothPermissions(): PermissionName[] {
  if (androidApiLevel >= 31) return ['bluetooth'];
  // Before version 6, Android asks for no permissions while an app runs.
  return androidApiLevel >= 23 ? ['location'] : [];
}

export const permissions = {
  async request(names, explain) {
    const phonePermissions = [...new Set(names.flatMap(name => requiredPermissions[name]))];
    // Permissions that are requested together need only one explanation, so checking the first one is enough.
    const [firstPermission] = phonePermissions;
    let mayAsk = true;
    if (explain && androidApiLevel && firstPermission && (await needsExplanation(firstPermission)))
      mayAsk = await explain();
    const requestOrCheck = mayAsk ? requestMultiple : checkMultiple;
    const statuses: Partial<Record<Permission, PermissionStatus>> = await requestOrCheck(phonePermissions);
    return names.map(name => combineStatuses(requiredPermissions[name].map(permission => statuses[permission])));
  },
  forBluetooth: findBluetoothPermissions(),
} satisfies Permissions;
