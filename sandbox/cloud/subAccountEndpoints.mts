/** Endpoints for sub-accounts. A sub-account manages those categories of the main account that were granted to it. */
import { ApiError, type Endpoints, type SignedInCall } from './endpoints.mts';

export const subAccountEndpoints: Endpoints = {
  members: {
    /** Returns all sub-accounts of the user, with their categories. */
    '/api/user/queryChildUserDeviceClassify'({ store, account, readAllParams, successResponse }) {
      readAllParams();
      return successResponse(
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

    '/api/user/createChildUser'({ store, account, readQuery, successResponse }) {
      const { childName, password, nickName } = readQuery('childName', 'password', 'nickName');
      if (account.parent) throw new ApiError('notYours');
      if (!/^[a-z]+$/i.test(childName)) throw new ApiError('lettersOnly');
      if (!password) throw new ApiError('emptyPassword');
      const phone = `${account.phone.split('-')[0]}-${childName}`;
      if (store.accounts.some(a => a.phone === phone)) throw new ApiError('taken');
      const child = store.addAccount(phone, password, { parent: account, userName: nickName });
      return successResponse({ businessId: child.id }, 'saved');
    },

    '/api/user/updateChildUser'(call) {
      const { password, nickName } = call.readQuery('childName', 'childBusinessId', 'password', 'nickName');
      if (!password) throw new ApiError('emptyPassword');
      const subAccount = findSubAccount(call, 'childBusinessId');
      subAccount.password = password;
      subAccount.userName = nickName;
      return call.successResponse(null, 'saved');
    },

    '/api/user/deleteChildUser'(call) {
      call.readAllParams();
      call.store.cancelAccount(findSubAccount(call, 'businessId'));
      return call.successResponse(null, 'deleted');
    },

    /** Grants a category to a sub-account. */
    '/api/user/createChildUserDeviceClassify'(call) {
      const subAccount = findSubAccount(call, 'childBusinessId');
      subAccount.grantedCategories.add(findOwnCategory(call));
      return call.successResponse(null, 'saved');
    },

    /** Takes a granted category away from a sub-account. */
    '/api/user/deleteChildUserDeviceClassify'(call) {
      const subAccount = findSubAccount(call, 'childBusinessId');
      subAccount.grantedCategories.delete(findOwnCategory(call));
      return call.successResponse(null, 'saved');
    },
  },
};

/** Finds a sub-account of the user. `key` is the name of the parameter that contains its id. */
function findSubAccount({ store, account, readQuery }: SignedInCall, key: string) {
  const subAccount = store.accounts.find(a => a.parent === account && a.id === readQuery(key)[key]);
  if (!subAccount) throw new ApiError('noAccount');
  return subAccount;
}

/** Finds the user's category whose id is in the request. */
function findOwnCategory({ store, account, readQuery }: SignedInCall) {
  const { classifyBusinessId } = readQuery('classifyBusinessId');
  const ownCategory = store.categories.find(c => c.owner === account && c.id === classifyBusinessId);
  if (!ownCategory) throw new ApiError('noCategory');
  return ownCategory;
}
