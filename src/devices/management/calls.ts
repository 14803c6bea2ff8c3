/** What these screens ask of the back end, beside the calls that the kit has for all device screens. */
import type { UserDeviceClassify } from '../../accounts/categories';
import type { Endpoint } from '../../shell/backEnd/rest';

export const managementEndpoints = {
  createDeviceShare: {
    path: '/api/userDevice/createDeviceShare',
    params: ['businessId', 'shareUserPhone'],
    signInExpiryField: 'never',
  },
  deleteDeviceShare: {
    path: '/api/userDevice/deleteDeviceShare',
    params: ['businessId', 'userBusinessId'],
    signInExpiryField: 'never',
  },
  updateUserDeviceClassify: { path: '/api/userDevice/updateUserDeviceClassify', params: ['businessId', 'name'] },
  deleteUserDeviceClassify: { path: '/api/userDevice/deleteUserDeviceClassify', params: ['businessId'] },
  updateUserDeviceClassifyIdBatch: {
    path: '/api/userDevice/updateUserDeviceClassifyIdBatch',
    params: ['deviceBusinessIds', 'userClassifyBusinessId'],
  },
  deleteUserDeviceBatch: { path: '/api/userDevice/deleteUserDeviceBatch', params: ['deviceBusinessIds'] },
} satisfies Record<string, Endpoint>;

/** Each category with its place, counted from 0. Strict JSON, unlike all other parameters. */
export const batchUpdateSort = (categories: readonly UserDeviceClassify[]): Endpoint => ({
  path: '/api/userDevice/batchUpdateSort',
  text: JSON.stringify(categories.map(({ businessId }, sort) => ({ businessId, sort }))),
});
