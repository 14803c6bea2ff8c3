/** Back-end requests of the screens for categories and shares. See also `deviceEndpoints` and `categoryEndpoints`. */
import type { UserDeviceClassify } from '../../accounts/categories';
import type { Endpoint } from '../../shell/backEnd/rest';

export const managementEndpoints = {
  createDeviceShare: {
    path: '/api/userDevice/createDeviceShare',
    params: ['businessId', 'shareUserPhone'],
    signInExpiryField: 'none',
  },
  deleteDeviceShare: {
    path: '/api/userDevice/deleteDeviceShare',
    params: ['businessId', 'userBusinessId'],
    signInExpiryField: 'none',
  },
  updateUserDeviceClassify: { path: '/api/userDevice/updateUserDeviceClassify', params: ['businessId', 'name'] },
  deleteUserDeviceClassify: { path: '/api/userDevice/deleteUserDeviceClassify', params: ['businessId'] },
  updateUserDeviceClassifyIdBatch: {
    path: '/api/userDevice/updateUserDeviceClassifyIdBatch',
    params: ['deviceBusinessIds', 'userClassifyBusinessId'],
  },
  deleteUserDeviceBatch: { path: '/api/userDevice/deleteUserDeviceBatch', params: ['deviceBusinessIds'] },
} satisfies Record<string, Endpoint>;

/** Saves the order of the categories. The back end expects strict JSON here, unlike for all other requests. */
export const createSortEndpoint = (categories: readonly UserDeviceClassify[]): Endpoint => ({
  path: '/api/userDevice/batchUpdateSort',
  text: JSON.stringify(categories.map(({ businessId }, sort) => ({ businessId, sort }))),
});
