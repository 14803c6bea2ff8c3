import { beforeEach, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { mockBackEnd, mockNavigation } from '../../testing/mocks';
import { flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { SubAccountEditor } from './SubAccountEditor';
import { SubAccounts, type ZiZhangHao } from './SubAccounts';

beforeEach(() => void vi.useFakeTimers());

const homeCategory = { businessId: 'c1', name: 'Home' };
const subAccount: ZiZhangHao = {
  businessId: 's1',
  userName: 'Ann',
  phone: '+86-ann',
  password: 'p&+ =',
  listDeviceClassify: [],
};
const paths = {
  list: '/api/user/queryChildUserDeviceClassify',
  categories: '/api/userDevice/getAllUserDeviceClassify',
};

async function openEditor(params: { ziZhangHao?: ZiZhangHao }, answers = {}) {
  const backEnd = mockBackEnd({
    '/api/user/getCurUserInfo': {},
    [paths.list]: { result: [{ ...subAccount, listDeviceClassify: [homeCategory] }] },
    [paths.categories]: { result: [{ businessId: 'c0', name: '接收到的分享设备' }, homeCategory] },
    ...answers,
  });
  const screen = new SubAccountEditor(mockNavigation(params));
  screen.mount();
  await flushPromises();
  return { screen, ...backEnd };
}

test('creates a sub-account from the input, then shows the categories', async () => {
  const { screen, requests, answers } = await openEditor(
    {},
    { '/api/user/createChildUser': { success: false, errorMsg: ['no'] } },
  );
  await screen.submit();
  expect([requests.at(-1)?.query, toasts.middle?.text]).toEqual([{ childName: '', password: '', nickName: '' }, 'no']);
  answers['/api/user/createChildUser'] = { result: { businessId: 's1' } };
  screen.setField('phone', 'ann');
  screen.setField('password', 'p&+ =');
  await screen.submit();
  const createRequest = requests.findLast(({ path }) => path === '/api/user/createChildUser');
  expect(createRequest).toMatchObject({
    query: { childName: 'ann', password: 'p&+ =', nickName: '' },
    field: undefined,
  });
  await flushPromises();
  expect(screen.state).toMatchObject({ isCreate: false, ziZhangHao: { businessId: 's1', phone: '+86-ann' } });
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...homeCategory, isFenPei: 1 }]);
});

test('does not confuse a sub-account typed during a request with the one that is being created', async () => {
  const { screen } = await openEditor({}, { '/api/user/createChildUser': { result: { businessId: 's1' } } });
  screen.setField('phone', 'ann');
  void screen.submit();
  screen.setField('phone', 'ben');
  await flushPromises();
  expect(screen.state).toMatchObject({ isCreate: true, ziZhangHao: { phone: 'ben' } });
  expect(screen.state.ziZhangHao.businessId).toBeUndefined();
});

test('reloads the list when a change is confirmed after the editor has closed', async () => {
  const { screen } = await openEditor({ ziZhangHao: subAccount }, { '/api/user/updateChildUser': {} });
  const onListChange = vi.fn();
  addListener('refzizhanghao', onListChange);
  void screen.submit();
  screen.unmount();
  expect(onListChange).toHaveBeenCalledTimes(1);
  await flushPromises();
  expect(onListChange).toHaveBeenCalledTimes(2);
});

test('selects a category only after the back end has confirmed it, and keeps unsaved input meanwhile', async () => {
  const { screen, requests, answers } = await openEditor(
    { ziZhangHao: subAccount },
    { [paths.list]: { result: [subAccount] } },
  );
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...homeCategory, isFenPei: 0 }]);
  screen.setField('userName', 'Anna');
  await screen.shouQuan('c1', 0);
  await flushPromises();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(0);
  answers['/api/user/createChildUserDeviceClassify'] = {};
  answers[paths.list] = { result: [{ ...subAccount, listDeviceClassify: [homeCategory] }] };
  await screen.shouQuan('c1', 0);
  await flushPromises();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(1);

  answers['/api/user/updateChildUser'] = {};
  // Another phone has changed the password.
  answers[paths.list] = { result: [{ ...subAccount, password: 'new' }] };
  await screen.submit();
  const updateRequest = requests.findLast(({ path }) => path === '/api/user/updateChildUser');
  expect(updateRequest?.query).toEqual({
    childName: '+86-ann',
    childBusinessId: 's1',
    password: 'new',
    nickName: 'Anna',
  });
  expect(subAccount.userName).toBe('Ann');

  const onListChange = vi.fn<() => void>();
  const subscription = addListener('refzizhanghao', onListChange);
  screen.unmount();
  subscription.remove();
  expect(onListChange).toHaveBeenCalledTimes(1);
});

test('does not overwrite the name from another phone with a name that was already saved here', async () => {
  const { screen, requests, answers } = await openEditor({ ziZhangHao: subAccount });
  answers['/api/user/updateChildUser'] = () => {
    screen.setField('password', 'new');
    return {};
  };
  screen.setField('userName', 'Anna');
  await screen.submit();
  answers[paths.list] = { result: [{ ...subAccount, userName: 'Annie' }] };
  await screen.submit();
  const saved = requests.filter(({ path }) => path === '/api/user/updateChildUser').map(({ query }) => query);
  expect(saved).toMatchObject([{ nickName: 'Anna' }, { nickName: 'Annie', password: 'new' }]);
});

test.each([{}, 'none', [null, { businessId: 's1' }]])('survives a malformed list of sub-accounts: %j', async result => {
  const { answers } = mockBackEnd({ [paths.list]: { result } });
  const screen = new SubAccounts(mockNavigation<Record<string, unknown>>());
  screen.mount();
  await flushPromises();
  expect(screen.state.zhangHaoLieBiao.map(({ phone }) => phone)).toEqual(Array.isArray(result) ? [''] : []);
  const editor = await openEditor({ ziZhangHao: subAccount }, answers);
  await editor.screen.queryChildUserDeviceClassify();
  expect(editor.screen.state.ziZhangHao.businessId).toBe('s1');
});

test.each([{ success: false }, undefined])(
  'offers to load the sub-accounts and their categories again after the response %j',
  async answer => {
    const { answers } = mockBackEnd({ [paths.list]: () => answer });
    const screen = new SubAccounts(mockNavigation<Record<string, unknown>>());
    screen.mount();
    await flushPromises();
    expect(screen.state.hasLoadingFailed).toBe(true);
    answers[paths.list] = { result: [subAccount] };
    await screen.queryChildUserDeviceClassify();
    expect(screen.state).toMatchObject({ hasLoadingFailed: false, zhangHaoLieBiao: [subAccount] });

    for (const path of [paths.list, paths.categories]) {
      const editor = await openEditor({ ziZhangHao: subAccount }, { [path]: () => answer });
      expect(editor.screen.state.hasLoadingFailed).toBe(true);
      editor.answers[path] = { result: [] };
      await editor.screen.queryChildUserDeviceClassify();
      expect(editor.screen.state.hasLoadingFailed).toBe(false);
    }
  },
);

test('keeps the deletion dialog open until the back end responds', async () => {
  const { answers, requests } = mockBackEnd({ [paths.list]: { result: [subAccount] } });
  const screen = new SubAccounts(mockNavigation<Record<string, unknown>>());
  screen.mount();
  await flushPromises();
  expect(screen.state.zhangHaoLieBiao).toEqual([subAccount]);
  screen.state.deleteBusinessId = 's1';
  await screen.deleteChildUser();
  expect(screen.state.deleteBusinessId).toBe('s1');
  answers['/api/user/deleteChildUser'] = { successMsg: ['gone'] };
  // During the request, the user closes the waiting overlay and the dialog, and taps delete for another sub-account.
  void screen.deleteChildUser();
  screen.state.deleteBusinessId = 's2';
  await flushPromises();
  expect(screen.state.deleteBusinessId).toBe('s2');
  screen.state.deleteBusinessId = 's1';
  answers[paths.list] = { result: null };
  await screen.deleteChildUser();
  expect(requests.find(({ path }) => path === '/api/user/deleteChildUser')).toMatchObject({
    query: { businessId: 's1' },
    text: '{}',
  });
  await flushPromises();
  expect(screen.state).toMatchObject({ deleteBusinessId: undefined, zhangHaoLieBiao: [] });
  expect(toasts.middle?.text).toBe('gone');
});
