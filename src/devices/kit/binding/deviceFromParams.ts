/** The record of the device that a screen shows, with an up-to-date name. */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { DeviceParams, DeviceRecord } from '../../record';

/**
 * Returns an observable copy of the record. The copy gets the new name when any screen renames the device, as long as
 * `screen` is open.
 */
export function followDeviceRenames<R extends Pick<DeviceRecord, 'businessId' | 'nickName'>>(
  screen: Screen,
  record: R,
): R {
  const device = observableState({ ...record });
  screen.onFirstShown(() =>
    screen.listen('renamed', ({ businessId, nickName }) => {
      if (businessId === device.businessId) device.nickName = nickName;
    }),
  );
  return device;
}

/** The device that the screen was opened for. */
export const deviceFromParams = (screen: Screen<DeviceParams>): DeviceRecord =>
  followDeviceRenames(screen, screen.params.shebeiValue!);
