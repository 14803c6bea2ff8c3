/** The categories of an account, which contain its devices. */
import { I18n } from '../shell/i18n';
import { parseRecords, asText } from '../shell/backEnd/records';
import type { Endpoint } from '../shell/backEnd/rest';

/** "User device classification": a category of devices. */
export interface UserDeviceClassify {
  businessId: string;
  name: string;
}

export const parseCategories = (result: unknown) =>
  parseRecords<UserDeviceClassify>(result, { businessId: asText, name: asText });

export const categoryEndpoints = {
  getAllUserDeviceClassify: { path: '/api/userDevice/getAllUserDeviceClassify' },
  getDevicesByClassifyId: { path: '/api/userDevice/getDevicesByClassifyId', query: ['classifyId'] },
  createUserDeviceClassify: {
    path: '/api/userDevice/createUserDeviceClassify',
    params: ['name'],
    networkErrorAlert: 'ERR00019',
  },
} satisfies Record<string, Endpoint>;

/** The id of the category for Bluetooth devices. Only the app knows this category, not the back end. */
export const bluetoothGroupId = 'blue-device-group';

/** The names of the category with the devices that other accounts share. The app recognizes it only by these names. */
const sharedWithMeCategoryNames = { zh: '接收到的分享设备', en: 'device witch share to me' };

export const isSharedWithMeCategory = ({ name }: UserDeviceClassify): boolean =>
  name === sharedWithMeCategoryNames.zh || name === sharedWithMeCategoryNames.en;

/** Whether the user may move or add devices to the category. */
export const canAddDevicesTo = (category: UserDeviceClassify): boolean =>
  !isSharedWithMeCategory(category) && category.businessId !== bluetoothGroupId;

/** The name to display. Only the name of the category with shared devices is translated. */
export const categoryName = (category: UserDeviceClassify): string =>
  isSharedWithMeCategory(category) ? sharedWithMeCategoryNames[I18n.locale] : category.name;
