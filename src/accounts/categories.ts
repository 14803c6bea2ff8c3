/** The account's categories of devices, as the back end keeps them. */
import { I18n } from '../shell/i18n';
import { parseRecords, asText } from '../shell/backEnd/records';
import type { Endpoint } from '../shell/backEnd/rest';

export interface UserDeviceClassify {
  businessId: string;
  name: string;
}

/** The categories in an answer of the back end. */
export const parseCategories = (result: unknown) =>
  parseRecords<UserDeviceClassify>(result, { businessId: asText, name: asText });

export const categoryEndpoints = {
  getAllUserDeviceClassify: { path: '/api/userDevice/getAllUserDeviceClassify' },
  getDevicesByClassifyId: { path: '/api/userDevice/getDevicesByClassifyId', query: ['classifyId'] },
  createUserDeviceClassify: {
    path: '/api/userDevice/createUserDeviceClassify',
    params: ['name'],
    alertOnFailure: 'ERR00019',
  },
} satisfies Record<string, Endpoint>;

/** The group of Bluetooth devices that only this phone knows. The back end never lists it. */
export const bluetoothGroupId = 'blue-device-group';

/** The back end's category for the devices that others share with this account: it has one of these names and no other mark. */
const sharedCategoryNames = { zh: '接收到的分享设备', en: 'device witch share to me' };

export const isSharedWithMe = ({ name }: UserDeviceClassify): boolean =>
  name === sharedCategoryNames.zh || name === sharedCategoryNames.en;

/** Whether the user may put devices into it. */
export const canHoldDevices = (category: UserDeviceClassify): boolean =>
  !isSharedWithMe(category) && category.businessId !== bluetoothGroupId;

export const categoryName = (category: UserDeviceClassify): string =>
  isSharedWithMe(category) ? sharedCategoryNames[I18n.locale] : category.name;
