/** Endpoints for categories, the devices in them, and their sharing. */
import { Refusal, type Calls, type OwnCall } from './call.mts';
import { deviceRecord, RECEIVED, type Category } from './store.mts';

/**
 * Maps request paths to handlers that read and change the categories and device bindings in the
 * shared store. A handler takes its values from the call, looks for the category or binding among
 * those that `categoriesOf` gives for the account, then answers through `done` or throws a
 * `Refusal`. A binding ties a device to a category, and that of a shared device refers in `from`
 * to the binding it came from. The store's objects are changed in place, so lookups and checks
 * come before the first write, and a refused request leaves nothing half done.
 */
export const deviceCalls: Calls = {
  signedIn: {
    '/api/userDevice/getAllUserDeviceClassify': ({ store, account, done }) =>
      done(store.categoriesOf(account).map(categoryRecord)),

    /** Those that can take a new device. */
    '/api/userDevice/getAllAddDeviceUserDeviceClassify'({ store, account, done }) {
      const open = store
        .categoriesOf(account)
        .filter(c => c.name !== RECEIVED && store.bindings.filter(b => b.category === c).length <= 100);
      return done(open.map(c => ({ ...categoryRecord(c), onlyNumber: c.id })));
    },

    '/api/userDevice/getUserDeviceClassifyByClassifyId'({ store, account, query, done }) {
      const { classifyId } = query('classifyId');
      const found = store.categoriesOf(account).find(c => c.id === classifyId);
      // An unknown id gives a successful answer with null, not a refusal.
      return done(found ? categoryRecord(found) : null);
    },

    /** A category that has gone meanwhile, as that of received devices may, holds nothing. */
    '/api/userDevice/getDevicesByClassifyId'({ store, account, query, done }) {
      const { classifyId } = query('classifyId');
      const category = store.categoriesOf(account).find(c => c.id === classifyId);
      // With an unknown id `category` is undefined, which equals no binding's category, so the
      // list comes out empty without a check of its own.
      return done(store.bindings.filter(b => b.category === category).map(deviceRecord));
    },

    '/api/userDevice/getDeviceShareUsers'(call) {
      const binding = deviceOf(call, call.given('businessId').businessId);
      // Shares are matched by object identity, so a binding must be changed in place and not
      // replaced by a copy, or its shares would no longer be found.
      const shares = call.store.bindings.filter(b => b.from === binding);
      return call.done(shares.map(({ category: { owner } }) => ({ businessId: owner.id, phone: owner.phone })));
    },
  },

  members: {
    '/api/userDevice/createUserDeviceClassify'({ store, account, given, done }) {
      // An account with a parent creates the category in the parent's name, and then needs the
      // grant below for itself.
      const category = store.addCategory(account.parent ?? account, nameOf(given('name').name));
      if (account.parent) account.granted.add(category);
      return done({ businessId: category.id }, 'saved');
    },

    /** The maker knows what it has built: the product comes from the MAC, whatever codes are given with it. */
    '/api/userDevice/createUserDevice'(call) {
      const { store, account } = call;
      const given = call.given('userClassifyBusinessId', 'productCode', 'nickName', 'macAddress');
      const category = ownCategory(call, given.userClassifyBusinessId);
      const nickName = nameOf(given.nickName);
      // Separators and case don't count: '0a:1b-2c' and '0A1B2C' both become '0A1B2C'.
      const digits = (mac: string) => mac.replace(/[:-]/g, '').toUpperCase();
      const device = store.built.find(({ mac }) => digits(mac) === digits(given.macAddress));
      if (!device) throw new Refusal('noDevice');
      // Its owner adds a device again to bring it into another network.
      const categories = store.categoriesOf(account);
      // A received share doesn't count as held, so its receiver can't take over the device by
      // adding it.
      const held = store.bindings.find(b => b.device === device && !b.from && categories.includes(b.category));
      if (!held && store.holds(device)) throw new Refusal('boundBefore');
      // `bind` runs only if nothing is held. Otherwise the existing binding stays, with its id and
      // the shares that refer to it, and just its category and name change.
      Object.assign(held ?? store.bind(device, category), { category, nickName });
      return call.done(null, 'added');
    },

    '/api/userDevice/updateUserDeviceClassify'(call) {
      const { businessId, name } = call.given('businessId', 'name');
      ownCategory(call, businessId).name = nameOf(name);
      return call.done(null, 'renamed');
    },

    /** The devices of a deleted category move to the first one that is left. */
    '/api/userDevice/deleteUserDeviceClassify'(call) {
      const { store, account } = call;
      const category = ownCategory(call, call.given('businessId').businessId);
      const devices = store.bindings.filter(b => b.category === category);
      const next = store.categoriesOf(account).find(c => c !== category && c.name !== RECEIVED);
      // An empty category may go even if it is the last one.
      if (devices.length && !next) throw new Refusal('lastCategory');
      // `next` is defined whenever this body runs, since devices without a target have been
      // refused above.
      for (const device of devices) device.category = next!;
      store.categories = store.categories.filter(c => c !== category);
      return call.done(null, 'deleted');
    },

    '/api/userDevice/batchUpdateSort'({ store, account, parameters, done }) {
      const order = listOf<{ businessId: string; sort: number }>(parameters());
      // Categories that the list leaves out keep their place, and ids from outside the account are
      // ignored. A `sort` of 0 is kept, because `??` falls back only on null or undefined. If an
      // id comes twice, its first entry counts.
      for (const category of store.categoriesOf(account))
        category.sort = order.find(o => o.businessId === category.id)?.sort ?? category.sort;
      return done(null, 'saved');
    },

    '/api/userDevice/updateUserDeviceClassifyId': call => move(call, [call.given('businessId').businessId]),
    '/api/userDevice/updateUserDeviceClassifyIdBatch': call => move(call, ticked(call)),

    '/api/userDevice/deleteUserDevice': call => release(call, [call.given('businessId').businessId]),
    '/api/userDevice/deleteUserDeviceBatch': call => release(call, ticked(call)),

    '/api/userDevice/updateUserDeviceName'(call) {
      const { businessId, nickName } = call.given('businessId', 'nickName');
      // This gives the whole device even for a channel's id, so the channel has to be looked up
      // again.
      const binding = deviceOf(call, businessId);
      // A channel of a device has a name of its own.
      const named = binding.channels?.find(c => c.businessId === businessId) ?? binding;
      named.nickName = nameOf(nickName);
      return call.done(null, 'renamed');
    },

    '/api/userDevice/createDeviceShare'(call) {
      const { store, publish } = call;
      const { businessId, shareUserPhone } = call.given('businessId', 'shareUserPhone');
      const binding = deviceOf(call, businessId);
      const receiver = store.account(shareUserPhone);
      // Only the original binding can be shared, so this endpoint makes no shares of shares.
      if (binding.from) throw new Refusal('notYours');
      if (!receiver || receiver.parent) throw new Refusal('noAccount');
      // Compared with the category's owner and not with the caller, who may be working in a
      // category of the parent account.
      if (receiver === binding.category.owner) throw new Refusal('ownAccount');
      if (store.bindings.some(b => b.from === binding && b.category.owner === receiver))
        throw new Refusal('sharedBefore');
      store.bind(binding.device, store.category(receiver, RECEIVED), binding);
      // The topic takes the part after the first hyphen: '+86-123' gives 'newshare123'.
      publish(`newshare${receiver.phone.split('-')[1]}`, '{}');
      return call.done(null, 'shared');
    },

    '/api/userDevice/deleteDeviceShare'(call) {
      const { businessId, userBusinessId } = call.given('businessId', 'userBusinessId');
      const binding = deviceOf(call, businessId);
      // `userBusinessId` is the owner id that getDeviceShareUsers returns as `businessId`.
      const share = call.store.bindings.find(b => b.from === binding && b.category.owner.id === userBusinessId);
      if (!share) throw new Refusal('noAccount');
      call.store.release(share);
      return call.done(null, 'deleted');
    },
  },
};

const categoryRecord = ({ id, name }: Category) => ({ businessId: id, name });

function nameOf(name: string) {
  // Trimming is only for the test: ' a ' is accepted and stored with its spaces.
  if (!name.trim()) throw new Refusal('emptyName');
  return name;
}

/** A category that may be changed and take devices: any but the one of received devices. */
function ownCategory({ store, account }: OwnCall, id: string) {
  const found = store.categoriesOf(account).find(c => c.id === id && c.name !== RECEIVED);
  if (!found) throw new Refusal('noCategory');
  return found;
}

/** The caller's hold on a device, also by the id of one of its channels. */
export function deviceOf({ store, account }: OwnCall, id: string) {
  const categories = store.categoriesOf(account);
  // The result may be a received share, so a caller that needs the original must check `from`
  // itself, as createDeviceShare does.
  const found = store.bindings.find(
    b => categories.includes(b.category) && (b.id === id || b.channels?.some(c => c.businessId === id)),
  );
  if (!found) throw new Refusal('noDevice');
  return found;
}

/**
 * A missing field is refused as unreadable, while an empty list passes and changes nothing.
 */
const ticked = (call: OwnCall) =>
  listOf<string>((call.parameters() as { deviceBusinessIds?: unknown }).deviceBusinessIds);

function listOf<T>(value: unknown) {
  // Only the list itself is checked; the type of its elements is merely asserted.
  if (!Array.isArray(value)) throw new Refusal('unreadable');
  return value as T[];
}

function move(call: OwnCall, ids: string[]) {
  const category = ownCategory(call, call.given('userClassifyBusinessId').userClassifyBusinessId);
  // `map` finds every binding before the loop starts, so one bad id stops the request before any
  // device has moved. A channel's id moves its whole device.
  for (const device of ids.map(id => deviceOf(call, id))) device.category = category;
  return call.done(null, 'moved');
}

function release(call: OwnCall, ids: string[]) {
  // Here too all ids are resolved first, so a bad one is refused before anything is released.
  for (const device of ids.map(id => deviceOf(call, id))) call.store.release(device);
  return call.done(null, 'deleted');
}
