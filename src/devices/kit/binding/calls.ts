/** What the back end does with one device of the account. Whoever shows the device learns of it, also when the page that asked has closed. */
import type { Screen } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import type { ApiResult, Endpoint } from '../../../shell/backEnd/rest';

export const deviceCalls = {
  getDeviceShareUsers: {
    path: '/api/userDevice/getDeviceShareUsers',
    params: ['businessId'],
    signInAgain: 'never',
  },
  updateUserDeviceName: {
    path: '/api/userDevice/updateUserDeviceName',
    params: ['businessId', 'nickName'],
    signInAgain: 'never',
  },
  deleteUserDevice: { path: '/api/userDevice/deleteUserDevice', params: ['businessId'] },
} satisfies Record<string, Endpoint>;

const reloadList = () => emit('refSheBeiFenLei');

/** By device: when the newest name was given that the back end took. Answers may come in another order. */
const taken = new Map<string, number>();

/** Of a device or of one of its channels. Tells whether the back end took the name. `alerts` as in `Endpoint`. */
export async function renameDevice(
  screen: Screen,
  businessId: string,
  nickName: string,
  alerts?: boolean,
): Promise<boolean> {
  const givenAt = performance.now();
  const answered = ({ success }: ApiResult) => {
    if (success && givenAt >= (taken.get(businessId) ?? 0)) {
      taken.set(businessId, givenAt);
      emit('renamed', { businessId, nickName });
    }
    reloadList();
  };
  const answer = await screen.ask({ ...deviceCalls.updateUserDeviceName, alerts }, { businessId, nickName }, answered);
  if (!answer) return false;
  answered(answer);
  screen.toast((answer.success ? answer.successMsg : answer.errorMsg)?.[0]);
  return answer.success === true;
}

/** Takes the page's device from the account, and ends on the list. */
export const removeDevice = (screen: Screen, businessId: string, removed?: () => void): Promise<void> =>
  screen.order(async () => {
    const answer = await screen.call(deviceCalls.deleteUserDevice, { businessId }, reloadList);
    if (!answer) return;
    screen.toast(answer.successMsg?.[0]);
    screen.end();
    reloadList();
    screen.place.popToTop();
    removed?.();
  });
