/** Endpoints for sub-accounts, which manage whole categories of the account that made them. */
import { Refusal, type Calls, type OwnCall } from './call.mts';

/**
 * Handlers that change an existing sub-account reach it through childOf, and categories through
 * category. Both match the id in the request against the calling account, so a new handler should
 * use them too.
 */
export const subAccountCalls: Calls = {
  members: {
    '/api/user/queryChildUserDeviceClassify'({ store, account, parameters, done }) {
      parameters();
      return done(
        store.accounts
          .filter(a => a.parent === account)
          .map(child => ({
            businessId: child.id,
            userName: child.userName,
            phone: child.phone,
            password: child.password,
            listDeviceClassify: store.categoriesOf(child).map(c => ({ businessId: c.id, name: c.name })),
          })),
      );
    },

    '/api/user/createChildUser'({ store, account, query, done }) {
      const { childName, password, nickName } = query('childName', 'password', 'nickName');
      // Keeps the tree one level deep: a sub-account can't have sub-accounts of its own.
      if (account.parent) throw new Refusal('notYours');
      if (!/^[a-z]+$/i.test(childName)) throw new Refusal('lettersOnly');
      if (!password) throw new Refusal('emptyPassword');
      // The dial code is taken from the creator: "+86-13800138000" and the name "anna" give
      // "+86-anna".
      const phone = `${account.phone.split('-')[0]}-${childName}`;
      // Compared with all accounts in the store, not just the user's own, because two creators
      // with the same dial code would form the same value.
      if (store.accounts.some(a => a.phone === phone)) throw new Refusal('taken');
      const child = store.addAccount(phone, password, { parent: account, userName: nickName });
      return done({ businessId: child.id }, 'saved');
    },

    '/api/user/updateChildUser'(call) {
      const { password, nickName } = call.query('childName', 'childBusinessId', 'password', 'nickName');
      if (!password) throw new Refusal('emptyPassword');
      // Changes the stored account in place. The sign-in name in phone stays as it was created,
      // since childName isn't used here.
      Object.assign(childOf(call, 'childBusinessId'), { password, userName: nickName });
      return call.done(null, 'saved');
    },

    '/api/user/deleteChildUser'(call) {
      call.parameters();
      call.store.cancel(childOf(call, 'businessId'));
      return call.done(null, 'deleted');
    },

    '/api/user/createChildUserDeviceClassify'(call) {
      // The sub-account is looked up first, so if both ids are wrong the refusal is noAccount.
      childOf(call, 'childBusinessId').granted.add(category(call));
      return call.done(null, 'saved');
    },

    '/api/user/deleteChildUserDeviceClassify'(call) {
      // Ends only the grant; the category itself stays with its owner.
      childOf(call, 'childBusinessId').granted.delete(category(call));
      return call.done(null, 'saved');
    },
  },
};

/**
 * The key varies because deleteChildUser gets the id as businessId, the others as childBusinessId.
 * Another user's sub-account is refused just like an unknown id.
 */
function childOf({ store, account, query }: OwnCall, key: string) {
  const found = store.accounts.find(a => a.parent === account && a.id === query(key)[key]);
  if (!found) throw new Refusal('noAccount');
  return found;
}

function category({ store, account, query }: OwnCall) {
  const { classifyBusinessId } = query('classifyBusinessId');
  // Returns the stored object itself, not a copy, so granting and withdrawing handle the same
  // category object.
  const found = store.categories.find(c => c.owner === account && c.id === classifyBusinessId);
  if (!found) throw new Refusal('noCategory');
  return found;
}
