/**
 * Endpoints for categories (`classify` in the paths), for the devices in them, and for sharing devices with other
 * users.
 */
import { ApiError, type Endpoints, type SignedInCall } from './endpoints.mts';
import { toDeviceRecord, RECEIVED_CATEGORY, type Binding, type Category } from './store.mts';

export const deviceEndpoints: Endpoints = {
  signedIn: {
    /** Returns all categories that the user can see. */
    '/api/userDevice/getAllUserDeviceClassify': ({ store, account, successResponse }) =>
      successResponse(store.listCategories(account).map(toCategoryRecord)),

    /** Returns the categories to which the user can add a device. */
    '/api/userDevice/getAllAddDeviceUserDeviceClassify'({ store, account, successResponse }) {
      const countDevices = (category: Category) => store.bindings.filter(b => b.category === category).length;
      const categories = store
        .listCategories(account)
        .filter(c => c.name !== RECEIVED_CATEGORY && countDevices(c) <= 100);
      return successResponse(categories.map(c => ({ ...toCategoryRecord(c), onlyNumber: c.id })));
    },

    '/api/userDevice/getUserDeviceClassifyByClassifyId'({ store, account, readQuery, successResponse }) {
      const { classifyId } = readQuery('classifyId');
      const found = store.listCategories(account).find(c => c.id === classifyId);
      return successResponse(found ? toCategoryRecord(found) : null);
    },

    /** Returns an empty list if the category no longer exists. */
    '/api/userDevice/getDevicesByClassifyId'({ store, account, readQuery, successResponse }) {
      const { classifyId } = readQuery('classifyId');
      const category = store.listCategories(account).find(c => c.id === classifyId);
      return successResponse(store.bindings.filter(b => b.category === category).map(toDeviceRecord));
    },

    /** Returns the users with whom a device is shared. */
    '/api/userDevice/getDeviceShareUsers'(call) {
      const binding = findBinding(call, call.readParams('businessId').businessId);
      const shares = call.store.bindings.filter(b => b.sharedFrom === binding);
      return call.successResponse(
        shares.map(({ category: { owner } }) => ({ businessId: owner.id, phone: owner.phone })),
      );
    },
  },

  members: {
    '/api/userDevice/createUserDeviceClassify'({ store, account, readParams, successResponse }) {
      const category = store.addCategory(account.parent ?? account, requireNonEmptyName(readParams('name').name));
      if (account.parent) account.grantedCategories.add(category);
      return successResponse({ businessId: category.id }, 'saved');
    },

    /**
     * Adds a device to the account. Finds the device by its MAC address, and ignores the product code in the request.
     */
    '/api/userDevice/createUserDevice'(call) {
      const { store, account } = call;
      const params = call.readParams('userClassifyBusinessId', 'productCode', 'nickName', 'macAddress');
      const category = findEditableCategory(call, params.userClassifyBusinessId);
      const nickName = requireNonEmptyName(params.nickName);
      const removeSeparators = (mac: string) => mac.replace(/[:-]/g, '').toUpperCase();
      const sentMac = removeSeparators(params.macAddress);
      const device = store.knownDevices.find(({ mac }) => removeSeparators(mac) === sentMac);
      if (!device) throw new ApiError('noDevice');
      // Owners can add a device again, to connect it to another Wi-Fi network. The device is already in their account,
      // so only its name and category change.
      const categories = store.listCategories(account);
      const ownBinding = store.bindings.find(
        b => b.device === device && !b.sharedFrom && categories.includes(b.category),
      );
      if (!ownBinding && store.isInAnyAccount(device)) throw new ApiError('boundBefore');
      const binding = ownBinding ?? store.bindDevice(device, category);
      binding.category = category;
      binding.nickName = nickName;
      return call.successResponse(null, 'added');
    },

    '/api/userDevice/updateUserDeviceClassify'(call) {
      const { businessId, name } = call.readParams('businessId', 'name');
      findEditableCategory(call, businessId).name = requireNonEmptyName(name);
      return call.successResponse(null, 'renamed');
    },

    /** Deletes a category, and moves its devices to the first remaining category. */
    '/api/userDevice/deleteUserDeviceClassify'(call) {
      const { store, account } = call;
      const category = findEditableCategory(call, call.readParams('businessId').businessId);
      const bindings = store.bindings.filter(b => b.category === category);
      const targetCategory = store.listCategories(account).find(c => c !== category && c.name !== RECEIVED_CATEGORY);
      if (bindings.length && !targetCategory) throw new ApiError('lastCategory');
      for (const binding of bindings) binding.category = targetCategory!;
      store.categories = store.categories.filter(c => c !== category);
      return call.successResponse(null, 'deleted');
    },

    /** Changes the order of the categories. */
    '/api/userDevice/batchUpdateSort'({ store, account, readAllParams, successResponse }) {
      const order = requireList<{ businessId: string; sort: number }>(readAllParams());
      for (const category of store.listCategories(account))
        category.sort = order.find(o => o.businessId === category.id)?.sort ?? category.sort;
      return successResponse(null, 'saved');
    },

    '/api/userDevice/updateUserDeviceClassifyId': call => moveDevices(call, [call.readParams('businessId').businessId]),
    '/api/userDevice/updateUserDeviceClassifyIdBatch': call => moveDevices(call, readSelectedIds(call)),

    '/api/userDevice/deleteUserDevice': call => removeDevices(call, [call.readParams('businessId').businessId]),
    '/api/userDevice/deleteUserDeviceBatch': call => removeDevices(call, readSelectedIds(call)),

    '/api/userDevice/updateUserDeviceName'(call) {
      const { businessId, nickName } = call.readParams('businessId', 'nickName');
      const binding = findBinding(call, businessId);
      // `businessId` can be the id of a channel instead of a device. Each channel has its own name.
      const renamedItem = binding.channels?.find(c => c.businessId === businessId) ?? binding;
      renamedItem.nickName = requireNonEmptyName(nickName);
      return call.successResponse(null, 'renamed');
    },

    '/api/userDevice/createDeviceShare'(call) {
      const { store, publish } = call;
      const { businessId, shareUserPhone } = call.readParams('businessId', 'shareUserPhone');
      const binding = findBinding(call, businessId);
      const recipient = store.findAccount(shareUserPhone);
      if (binding.sharedFrom) throw new ApiError('notYours');
      if (!recipient || recipient.parent) throw new ApiError('noAccount');
      if (recipient === binding.category.owner) throw new ApiError('ownAccount');
      const isSharedAlready = store.bindings.some(b => b.sharedFrom === binding && b.category.owner === recipient);
      if (isSharedAlready) throw new ApiError('sharedBefore');
      store.bindDevice(binding.device, store.findOrAddCategory(recipient, RECEIVED_CATEGORY), binding);
      const [, phoneWithoutDialCode] = recipient.phone.split('-');
      publish(`newshare${phoneWithoutDialCode}`, '{}');
      return call.successResponse(null, 'shared');
    },

    '/api/userDevice/deleteDeviceShare'(call) {
      const { businessId, userBusinessId } = call.readParams('businessId', 'userBusinessId');
      const binding = findBinding(call, businessId);
      const share = call.store.bindings.find(b => b.sharedFrom === binding && b.category.owner.id === userBusinessId);
      if (!share) throw new ApiError('noAccount');
      call.store.removeBinding(share);
      return call.successResponse(null, 'deleted');
    },
  },
};

const toCategoryRecord = ({ id, name }: Category) => ({ businessId: id, name });

function requireNonEmptyName(name: string) {
  if (!name.trim()) throw new ApiError('emptyName');
  return name;
}

/**
 * Finds a category of the account by its id. Rejects the request if the category contains received shares, because
 * users can't change that category.
 */
function findEditableCategory({ store, account }: SignedInCall, id: string) {
  const found = store.listCategories(account).find(c => c.id === id && c.name !== RECEIVED_CATEGORY);
  if (!found) throw new ApiError('noCategory');
  return found;
}

/**
 * Finds a device of the account by its id, or by the id of one of its channels. Rejects the request if the account has
 * no such device.
 */
export function findBinding({ store, account }: SignedInCall, id: string) {
  const categories = store.listCategories(account);
  const hasId = (b: Binding) => b.id === id || b.channels?.some(c => c.businessId === id);
  const binding = store.bindings.find(b => categories.includes(b.category) && hasId(b));
  if (!binding) throw new ApiError('noDevice');
  return binding;
}

/** Returns the ids of the devices that the user has selected. */
function readSelectedIds(call: SignedInCall) {
  const { deviceBusinessIds } = call.readAllParams() as { deviceBusinessIds?: unknown };
  return requireList<string>(deviceBusinessIds);
}

/** Rejects the request if the value isn't a list. */
function requireList<T>(value: unknown) {
  if (!Array.isArray(value)) throw new ApiError('unreadable');
  return value as T[];
}

/** Moves these devices to the category whose id is in the request. */
function moveDevices(call: SignedInCall, ids: string[]) {
  const category = findEditableCategory(call, call.readParams('userClassifyBusinessId').userClassifyBusinessId);
  // Find all devices first: if one id is invalid, no device moves.
  const bindings = ids.map(id => findBinding(call, id));
  for (const binding of bindings) binding.category = category;
  return call.successResponse(null, 'moved');
}

/** Removes these devices from the account. */
function removeDevices(call: SignedInCall, ids: string[]) {
  // Find all devices first: if one id is invalid, no device is deleted.
  const bindings = ids.map(id => findBinding(call, id));
  for (const binding of bindings) call.store.removeBinding(binding);
  return call.successResponse(null, 'deleted');
}
