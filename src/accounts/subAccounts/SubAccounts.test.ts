import { beforeEach, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { mockBackEnd, mockNavigation } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { SubAccountEditor } from './SubAccountEditor';
import { SubAccounts, type ZiZhangHao } from './SubAccounts';

beforeEach(() => void vi.useFakeTimers());
const runPendingWork = () => vi.advanceTimersByTimeAsync(0);

const home = { businessId: 'c1', name: 'Home' };
const record: ZiZhangHao = {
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
    [paths.list]: { result: [{ ...record, listDeviceClassify: [home] }] },
    [paths.categories]: { result: [{ businessId: 'c0', name: '接收到的分享设备' }, home] },
    ...answers,
  });
  const screen = new SubAccountEditor(mockNavigation(params));
  screen.mount();
  await runPendingWork();
  return { screen, ...backEnd };
}

test('a new sub-account is made from what was typed, then offers its categories', async () => {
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
  await runPendingWork();
  expect(screen.state).toMatchObject({ isCreate: false, ziZhangHao: { businessId: 's1', phone: '+86-ann' } });
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...home, isFenPei: 1 }]);
});

test('the next sub-account, typed before the first one was answered, is not taken for it', async () => {
  const { screen } = await openEditor({}, { '/api/user/createChildUser': { result: { businessId: 's1' } } });
  screen.setField('phone', 'ann');
  void screen.submit();
  screen.setField('phone', 'ben');
  await runPendingWork();
  expect(screen.state).toMatchObject({ isCreate: true, ziZhangHao: { phone: 'ben' } });
  expect(screen.state.ziZhangHao.businessId).toBeUndefined();
});

test('what is answered after the page was left still reaches the list', async () => {
  const { screen } = await openEditor({ ziZhangHao: record }, { '/api/user/updateChildUser': {} });
  const onListChange = vi.fn();
  addListener('refzizhanghao', onListChange);
  void screen.submit();
  screen.unmount();
  expect(onListChange).toHaveBeenCalledTimes(1);
  await runPendingWork();
  expect(onListChange).toHaveBeenCalledTimes(2);
});

test('a tick turns only with the back end, and what was typed meanwhile is not lost', async () => {
  const { screen, requests, answers } = await openEditor(
    { ziZhangHao: record },
    { [paths.list]: { result: [record] } },
  );
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...home, isFenPei: 0 }]);
  screen.setField('userName', 'Anna');
  await screen.shouQuan('c1', 0);
  await runPendingWork();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(0);
  answers['/api/user/createChildUserDeviceClassify'] = {};
  answers[paths.list] = { result: [{ ...record, listDeviceClassify: [home] }] };
  await screen.shouQuan('c1', 0);
  await runPendingWork();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(1);

  answers['/api/user/updateChildUser'] = {};
  // Another phone has given a new password.
  answers[paths.list] = { result: [{ ...record, password: 'new' }] };
  await screen.submit();
  const updateRequest = requests.findLast(({ path }) => path === '/api/user/updateChildUser');
  expect(updateRequest?.query).toEqual({
    childName: '+86-ann',
    childBusinessId: 's1',
    password: 'new',
    nickName: 'Anna',
  });
  expect(record.userName).toBe('Ann');

  const onListChange = vi.fn<() => void>();
  const subscription = addListener('refzizhanghao', onListChange);
  screen.unmount();
  subscription.remove();
  expect(onListChange).toHaveBeenCalledTimes(1);
});

test('a name that was saved while the password was typed no longer stands against that of another phone', async () => {
  const { screen, requests, answers } = await openEditor({ ziZhangHao: record });
  answers['/api/user/updateChildUser'] = () => (screen.setField('password', 'new'), {});
  screen.setField('userName', 'Anna');
  await screen.submit();
  answers[paths.list] = { result: [{ ...record, userName: 'Annie' }] };
  await screen.submit();
  const saved = requests.filter(({ path }) => path === '/api/user/updateChildUser').map(({ query }) => query);
  expect(saved).toMatchObject([{ nickName: 'Anna' }, { nickName: 'Annie', password: 'new' }]);
});

test.each([{}, 'none', [null, { businessId: 's1' }]])('a list that reads %j takes no page down', async result => {
  const { answers } = mockBackEnd({ [paths.list]: { result } });
  const screen = new SubAccounts(mockNavigation<Record<string, unknown>>());
  screen.mount();
  await runPendingWork();
  expect(screen.state.zhangHaoLieBiao.map(({ phone }) => phone)).toEqual(Array.isArray(result) ? [''] : []);
  const editor = await openEditor({ ziZhangHao: record }, answers);
  await editor.screen.queryChildUserDeviceClassify();
  expect(editor.screen.state.ziZhangHao.businessId).toBe('s1');
});

test('the question before a deletion stays until the back end has answered', async () => {
  const { answers, requests } = mockBackEnd({ [paths.list]: { result: [record] } });
  const screen = new SubAccounts(mockNavigation<Record<string, unknown>>());
  screen.mount();
  await runPendingWork();
  expect(screen.state.zhangHaoLieBiao).toEqual([record]);
  screen.state.deleteBusinessId = 's1';
  await screen.deleteChildUser();
  expect(screen.state.deleteBusinessId).toBe('s1');
  answers['/api/user/deleteChildUser'] = { successMsg: ['gone'] };
  // Somebody who gave up waiting asks for another one's end.
  void screen.deleteChildUser();
  screen.state.deleteBusinessId = 's2';
  await runPendingWork();
  expect(screen.state.deleteBusinessId).toBe('s2');
  screen.state.deleteBusinessId = 's1';
  answers[paths.list] = { result: null };
  await screen.deleteChildUser();
  expect(requests.find(({ path }) => path === '/api/user/deleteChildUser')).toMatchObject({
    query: { businessId: 's1' },
    text: '{}',
  });
  await runPendingWork();
  expect(screen.state).toEqual({ deleteBusinessId: undefined, zhangHaoLieBiao: [] });
  expect(toasts.middle?.text).toBe('gone');
});
