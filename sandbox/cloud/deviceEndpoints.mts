/** Endpoints for categories, the devices in them, and their sharing. */
import { Refusal, type Endpoints, type SignedInCall } from './endpoints.mts';
import { toDeviceRecord, RECEIVED_CATEGORY, type Category } from './store.mts';

export const deviceEndpoints: Endpoints = {
  signedIn: {
    '/api/userDevice/getAllUserDeviceClassify': ({ store, account, success }) =>
      success(store.listCategories(account).map(toCategoryRecord)),

    /** Those that can take a new device. */
    '/api/userDevice/getAllAddDeviceUserDeviceClassify'({ store, account, success }) {
      const categories = store
        .listCategories(account)
        .filter(c => c.name !== RECEIVED_CATEGORY && store.bindings.filter(b => b.category === c).length <= 100);
      return success(categories.map(c => ({ ...toCategoryRecord(c), onlyNumber: c.id })));
    },

    '/api/userDevice/getUserDeviceClassifyByClassifyId'({ store, account, query, success }) {
      const { classifyId } = query('classifyId');
      const found = store.listCategories(account).find(c => c.id === classifyId);
      return success(found ? toCategoryRecord(found) : null);
    },

    /** A category that has gone meanwhile, as that of received devices may, holds nothing. */
    '/api/userDevice/getDevicesByClassifyId'({ store, account, query, success }) {
      const { classifyId } = query('classifyId');
      const category = store.listCategories(account).find(c => c.id === classifyId);
      return success(store.bindings.filter(b => b.category === category).map(toDeviceRecord));
    },

    '/api/userDevice/getDeviceShareUsers'(call) {
      const binding = findBinding(call, call.params('businessId').businessId);
      const shares = call.store.bindings.filter(b => b.sharedFrom === binding);
      return call.success(shares.map(({ category: { owner } }) => ({ businessId: owner.id, phone: owner.phone })));
    },
  },

  members: {
    '/api/userDevice/createUserDeviceClassify'({ store, account, params, success }) {
      const category = store.addCategory(account.parent ?? account, requireName(params('name').name));
      if (account.parent) account.grantedCategories.add(category);
      return success({ businessId: category.id }, 'saved');
    },

    /** The maker knows what it has built: the product comes from the MAC, whatever codes are given with it. */
    '/api/userDevice/createUserDevice'(call) {
      const { store, account } = call;
      const params = call.params('userClassifyBusinessId', 'productCode', 'nickName', 'macAddress');
      const category = findEditableCategory(call, params.userClassifyBusinessId);
      const nickName = requireName(params.nickName);
      const withoutSeparators = (mac: string) => mac.replace(/[:-]/g, '').toUpperCase();
      const device = store.knownDevices.find(
        ({ mac }) => withoutSeparators(mac) === withoutSeparators(params.macAddress),
      );
      if (!device) throw new Refusal('noDevice');
      // Its owner adds a device again to bring it into another network.
      const categories = store.listCategories(account);
      const ownBinding = store.bindings.find(
        b => b.device === device && !b.sharedFrom && categories.includes(b.category),
      );
      if (!ownBinding && store.isBound(device)) throw new Refusal('boundBefore');
      Object.assign(ownBinding ?? store.bindDevice(device, category), { category, nickName });
      return call.success(null, 'added');
    },

    '/api/userDevice/updateUserDeviceClassify'(call) {
      const { businessId, name } = call.params('businessId', 'name');
      findEditableCategory(call, businessId).name = requireName(name);
      return call.success(null, 'renamed');
    },

    /** The devices of a deleted category move to the first one that is left. */
    '/api/userDevice/deleteUserDeviceClassify'(call) {
      const { store, account } = call;
      const category = findEditableCategory(call, call.params('businessId').businessId);
      const devices = store.bindings.filter(b => b.category === category);
      const targetCategory = store.listCategories(account).find(c => c !== category && c.name !== RECEIVED_CATEGORY);
      if (devices.length && !targetCategory) throw new Refusal('lastCategory');
      for (const device of devices) device.category = targetCategory!;
      store.categories = store.categories.filter(c => c !== category);
      return call.success(null, 'deleted');
    },

    '/api/userDevice/batchUpdateSort'({ store, account, allParams, success }) {
      const order = requireList<{ businessId: string; sort: number }>(allParams());
      for (const category of store.listCategories(account))
        category.sort = order.find(o => o.businessId === category.id)?.sort ?? category.sort;
      return success(null, 'saved');
    },

    '/api/userDevice/updateUserDeviceClassifyId': call => moveDevices(call, [call.params('businessId').businessId]),
    '/api/userDevice/updateUserDeviceClassifyIdBatch': call => moveDevices(call, selectedIds(call)),

    '/api/userDevice/deleteUserDevice': call => removeDevices(call, [call.params('businessId').businessId]),
    '/api/userDevice/deleteUserDeviceBatch': call => removeDevices(call, selectedIds(call)),

    '/api/userDevice/updateUserDeviceName'(call) {
      const { businessId, nickName } = call.params('businessId', 'nickName');
      const binding = findBinding(call, businessId);
      // A channel of a device has a name of its own.
      const renamedItem = binding.channels?.find(c => c.businessId === businessId) ?? binding;
      renamedItem.nickName = requireName(nickName);
      return call.success(null, 'renamed');
    },

    '/api/userDevice/createDeviceShare'(call) {
      const { store, publish } = call;
      const { businessId, shareUserPhone } = call.params('businessId', 'shareUserPhone');
      const binding = findBinding(call, businessId);
      const receiver = store.findAccount(shareUserPhone);
      if (binding.sharedFrom) throw new Refusal('notYours');
      if (!receiver || receiver.parent) throw new Refusal('noAccount');
      if (receiver === binding.category.owner) throw new Refusal('ownAccount');
      if (store.bindings.some(b => b.sharedFrom === binding && b.category.owner === receiver))
        throw new Refusal('sharedBefore');
      store.bindDevice(binding.device, store.findOrAddCategory(receiver, RECEIVED_CATEGORY), binding);
      publish(`newshare${receiver.phone.split('-')[1]}`, '{}');
      return call.success(null, 'shared');
    },

    '/api/userDevice/deleteDeviceShare'(call) {
      const { businessId, userBusinessId } = call.params('businessId', 'userBusinessId');
      const binding = findBinding(call, businessId);
      const share = call.store.bindings.find(b => b.sharedFrom === binding && b.category.owner.id === userBusinessId);
      if (!share) throw new Refusal('noAccount');
      call.store.releaseBinding(share);
      return call.success(null, 'deleted');
    },
  },
};

const toCategoryRecord = ({ id, name }: Category) => ({ businessId: id, name });

function requireName(name: string) {
  if (!name.trim()) throw new Refusal('emptyName');
  return name;
}

/** A category that may be changed and take devices: any but the one of received devices. */
function findEditableCategory({ store, account }: SignedInCall, id: string) {
  const found = store.listCategories(account).find(c => c.id === id && c.name !== RECEIVED_CATEGORY);
  if (!found) throw new Refusal('noCategory');
  return found;
}

/** The caller's hold on a device, also by the id of one of its channels. */
export function findBinding({ store, account }: SignedInCall, id: string) {
  const categories = store.listCategories(account);
  const binding = store.bindings.find(
    b => categories.includes(b.category) && (b.id === id || b.channels?.some(c => c.businessId === id)),
  );
  if (!binding) throw new Refusal('noDevice');
  return binding;
}

const selectedIds = (call: SignedInCall) =>
  requireList<string>((call.allParams() as { deviceBusinessIds?: unknown }).deviceBusinessIds);

function requireList<T>(value: unknown) {
  if (!Array.isArray(value)) throw new Refusal('unreadable');
  return value as T[];
}

function moveDevices(call: SignedInCall, ids: string[]) {
  const category = findEditableCategory(call, call.params('userClassifyBusinessId').userClassifyBusinessId);
  for (const device of ids.map(id => findBinding(call, id))) device.category = category;
  return call.success(null, 'moved');
}

function removeDevices(call: SignedInCall, ids: string[]) {
  for (const device of ids.map(id => findBinding(call, id))) call.store.releaseBinding(device);
  return call.success(null, 'deleted');
}
