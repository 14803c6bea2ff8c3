/** What the back end does with one device of the account. Whoever shows the device learns of it, also when the page that asked has closed. */
import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';

export const deviceEndpoints = {
  getDeviceShareUsers: {
    path: '/api/userDevice/getDeviceShareUsers',
    params: ['businessId'],
    signInExpiryField: 'never',
  },
  updateUserDeviceName: {
    path: '/api/userDevice/updateUserDeviceName',
    params: ['businessId', 'nickName'],
    signInExpiryField: 'never',
  },
  deleteUserDevice: { path: '/api/userDevice/deleteUserDevice', params: ['businessId'] },
} satisfies Record<string, Endpoint>;

const reloadDeviceList = () => emit('refSheBeiFenLei');

/** By device: when the newest name was given that the back end took. Answers may come in another order. */
const acceptedRenameTimes = new Map<string, number>();

/** Of a device or of one of its channels. Tells whether the back end took the name. `alerts` as in `Endpoint`. */
export async function renameDevice(
  screen: Screen,
  businessId: string,
  nickName: string,
  alertOnFailure?: boolean,
): Promise<boolean> {
  const requestedAt = performance.now();
  const applyAnswer = ({ success }: ApiResult) => {
    if (success && requestedAt >= (acceptedRenameTimes.get(businessId) ?? 0)) {
      acceptedRenameTimes.set(businessId, requestedAt);
      emit('renamed', { businessId, nickName });
    }
    reloadDeviceList();
  };
  const answer = await screen.sendRequest(
    { ...deviceEndpoints.updateUserDeviceName, alertOnFailure },
    { businessId, nickName },
    applyAnswer,
  );
  if (!answer) return false;
  applyAnswer(answer);
  screen.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
  return answer.success === true;
}

/** Takes the page's device from the account, and ends on the list. */
export const removeDevice = (screen: Screen, businessId: string, onRemoved?: () => void): Promise<void> =>
  screen.runWithOverlay(async () => {
    const answer = await screen.requestOrShowRefusal(
      deviceEndpoints.deleteUserDevice,
      { businessId },
      reloadDeviceList,
    );
    if (!answer) return;
    screen.toast(answer.successMsg?.[0]);
    screen.unmount();
    reloadDeviceList();
    screen.navigation.popToTop();
    onRemoved?.();
  });
