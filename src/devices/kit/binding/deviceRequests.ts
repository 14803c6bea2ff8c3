/**
 * Back-end requests for one device of the account. They emit an event after each change, even if the screen that sent
 * the request has closed, so that all screens show the new state.
 */
import type { Screen } from '../../../navigation/Screen';
import { emit, reloadDeviceList } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';

export const deviceEndpoints = {
  getDeviceShareUsers: {
    path: '/api/userDevice/getDeviceShareUsers',
    params: ['businessId'],
    signInExpiryField: 'none',
  },
  updateUserDeviceName: {
    path: '/api/userDevice/updateUserDeviceName',
    params: ['businessId', 'nickName'],
    signInExpiryField: 'none',
  },
  deleteUserDevice: { path: '/api/userDevice/deleteUserDevice', params: ['businessId'] },
} satisfies Record<string, Endpoint>;

/**
 * The time of the request that gave each device its current name, by `businessId`. If the response to an older request
 * arrives later, it must not bring the older name back.
 */
const acceptedRenameTimes = new Map<string, number>();

/** Renames a device or one of its channels. Resolves to whether the back end has accepted the name. */
export async function renameDevice(
  screen: Screen,
  businessId: string,
  nickName: string,
  { networkErrorAlert }: Pick<Endpoint, 'networkErrorAlert'> = {},
): Promise<boolean> {
  const requestedAt = performance.now();
  const applyAnswer = ({ success }: ApiResult) => {
    const isNewestName = requestedAt >= (acceptedRenameTimes.get(businessId) ?? 0);
    if (success && isNewestName) {
      acceptedRenameTimes.set(businessId, requestedAt);
      emit('renamed', { businessId, nickName });
    }
    reloadDeviceList();
  };
  const endpoint = { ...deviceEndpoints.updateUserDeviceName, networkErrorAlert };
  const answer = await screen.sendRequest(endpoint, { businessId, nickName }, { onAnswerAfterClose: applyAnswer });
  if (answer) applyAnswer(answer);
  return screen.showResult(endpoint, answer);
}

/** Deletes a device from the account, closes its screen and returns to the tab bar. */
export const removeDevice = (screen: Screen, businessId: string, onRemoved?: () => void): Promise<void> =>
  screen.runWithOverlay(async () => {
    const answer = await screen.requestOrShowError(
      deviceEndpoints.deleteUserDevice,
      { businessId },
      { onSuccessAfterClose: reloadDeviceList },
    );
    if (!answer) return;
    screen.toast(answer.successMsg?.[0]);
    // The device no longer exists, so end its screen now, and not after the transition.
    screen.unmount();
    reloadDeviceList();
    screen.navigation.popToTop();
    onRemoved?.();
  });
