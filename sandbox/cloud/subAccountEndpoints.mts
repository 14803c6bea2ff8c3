/** Endpoints for sub-accounts, which manage whole categories of the account that made them. */
import { Refusal, type Endpoints, type SignedInCall } from './endpoints.mts';

export const subAccountEndpoints: Endpoints = {
  members: {
    '/api/user/queryChildUserDeviceClassify'({ store, account, allParams, success }) {
      allParams();
      return success(
        store.accounts
          .filter(a => a.parent === account)
          .map(child => ({
            businessId: child.id,
            userName: child.userName,
            phone: child.phone,
            password: child.password,
            listDeviceClassify: store.listCategories(child).map(c => ({ businessId: c.id, name: c.name })),
          })),
      );
    },

    '/api/user/createChildUser'({ store, account, query, success }) {
      const { childName, password, nickName } = query('childName', 'password', 'nickName');
      if (account.parent) throw new Refusal('notYours');
      if (!/^[a-z]+$/i.test(childName)) throw new Refusal('lettersOnly');
      if (!password) throw new Refusal('emptyPassword');
      const phone = `${account.phone.split('-')[0]}-${childName}`;
      if (store.accounts.some(a => a.phone === phone)) throw new Refusal('taken');
      const child = store.addAccount(phone, password, { parent: account, userName: nickName });
      return success({ businessId: child.id }, 'saved');
    },

    '/api/user/updateChildUser'(call) {
      const { password, nickName } = call.query('childName', 'childBusinessId', 'password', 'nickName');
      if (!password) throw new Refusal('emptyPassword');
      Object.assign(findSubAccount(call, 'childBusinessId'), { password, userName: nickName });
      return call.success(null, 'saved');
    },

    '/api/user/deleteChildUser'(call) {
      call.allParams();
      call.store.cancelAccount(findSubAccount(call, 'businessId'));
      return call.success(null, 'deleted');
    },

    '/api/user/createChildUserDeviceClassify'(call) {
      findSubAccount(call, 'childBusinessId').grantedCategories.add(findOwnCategory(call));
      return call.success(null, 'saved');
    },

    '/api/user/deleteChildUserDeviceClassify'(call) {
      findSubAccount(call, 'childBusinessId').grantedCategories.delete(findOwnCategory(call));
      return call.success(null, 'saved');
    },
  },
};

function findSubAccount({ store, account, query }: SignedInCall, key: string) {
  const subAccount = store.accounts.find(a => a.parent === account && a.id === query(key)[key]);
  if (!subAccount) throw new Refusal('noAccount');
  return subAccount;
}

function findOwnCategory({ store, account, query }: SignedInCall) {
  const { classifyBusinessId } = query('classifyBusinessId');
  const ownCategory = store.categories.find(c => c.owner === account && c.id === classifyBusinessId);
  if (!ownCategory) throw new Refusal('noCategory');
  return ownCategory;
}
