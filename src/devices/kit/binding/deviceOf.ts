/** The record that a device's page is about. Its name is the one that the back end took last, whichever page it was given on. */
import { type Screen, observableState } from '../../../navigation/Screen';
import type { DeviceParams, DeviceRecord } from '../../record';

/** A copy of the record, whose name is watched and follows every renaming while the screen is there. */
export function followRenames<R extends Pick<DeviceRecord, 'businessId' | 'nickName'>>(screen: Screen, record: R): R {
  const device = observableState({ ...record });
  screen.onFirstShown(() =>
    screen.listen('renamed', ({ businessId, nickName }) => {
      if (businessId === device.businessId) device.nickName = nickName;
    }),
  );
  return device;
}

export const deviceOf = (screen: Screen<DeviceParams>): DeviceRecord =>
  followRenames(screen, screen.params.shebeiValue!);
