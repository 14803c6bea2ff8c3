/** The account's categories of devices, as the back end keeps them. */
import { I18n } from '../shell/i18n';
import { recordsOf, text } from '../shell/backEnd/records';
import type { Endpoint } from '../shell/backEnd/rest';

export interface UserDeviceClassify {
  businessId: string;
  name: string;
}

/** The categories in an answer of the back end. */
export const categoriesOf = (result: unknown) =>
  recordsOf<UserDeviceClassify>(result, { businessId: text, name: text });

export const categoryCalls = {
  getAllUserDeviceClassify: { path: '/api/userDevice/getAllUserDeviceClassify' },
  getDevicesByClassifyId: { path: '/api/userDevice/getDevicesByClassifyId', query: ['classifyId'] },
  createUserDeviceClassify: {
    path: '/api/userDevice/createUserDeviceClassify',
    params: ['name'],
    alerts: 'ERR00019',
  },
} satisfies Record<string, Endpoint>;

/** The group of Bluetooth devices that only this phone knows. The back end never lists it. */
export const localGroupId = 'blue-device-group';

/** The back end's category for the devices that others share with this account: it has one of these names and no other mark. */
const received = { zh: '接收到的分享设备', en: 'device witch share to me' };

export const isReceived = ({ name }: UserDeviceClassify): boolean => name === received.zh || name === received.en;

/** Whether the user may put devices into it. */
export const takesDevices = (category: UserDeviceClassify): boolean =>
  !isReceived(category) && category.businessId !== localGroupId;

export const categoryName = (category: UserDeviceClassify): string =>
  isReceived(category) ? received[I18n.locale] : category.name;
