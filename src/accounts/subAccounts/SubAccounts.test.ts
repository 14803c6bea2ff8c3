import { beforeEach, expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { testBackEnd, testPlace } from '../../testing/desk';
import { toasts } from '../../widgets/overlay/overlays';
import { SubAccountEditor } from './SubAccountEditor';
import { SubAccounts, type ZiZhangHao } from './SubAccounts';

beforeEach(() => void vi.useFakeTimers());
const settle = () => vi.advanceTimersByTimeAsync(0);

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

async function edit(params: { ziZhangHao?: ZiZhangHao }, answers = {}) {
  const backEnd = testBackEnd({
    '/api/user/getCurUserInfo': {},
    [paths.list]: { result: [{ ...record, listDeviceClassify: [home] }] },
    [paths.categories]: { result: [{ businessId: 'c0', name: '接收到的分享设备' }, home] },
    ...answers,
  });
  const screen = new SubAccountEditor(testPlace(params));
  screen.begin();
  await settle();
  return { screen, ...backEnd };
}

test('a new sub-account is made from what was typed, then offers its categories', async () => {
  const { screen, asked, answers } = await edit(
    {},
    { '/api/user/createChildUser': { success: false, errorMsg: ['no'] } },
  );
  await screen.submit();
  expect([asked.at(-1)?.query, toasts.middle?.text]).toEqual([{ childName: '', password: '', nickName: '' }, 'no']);
  answers['/api/user/createChildUser'] = { result: { businessId: 's1' } };
  screen.type('phone', 'ann');
  screen.type('password', 'p&+ =');
  await screen.submit();
  const made = asked.findLast(({ path }) => path === '/api/user/createChildUser');
  expect(made).toMatchObject({ query: { childName: 'ann', password: 'p&+ =', nickName: '' }, field: undefined });
  await settle();
  expect(screen.state).toMatchObject({ isCreate: false, ziZhangHao: { businessId: 's1', phone: '+86-ann' } });
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...home, isFenPei: 1 }]);
});

test('the next sub-account, typed before the first one was answered, is not taken for it', async () => {
  const { screen } = await edit({}, { '/api/user/createChildUser': { result: { businessId: 's1' } } });
  screen.type('phone', 'ann');
  void screen.submit();
  screen.type('phone', 'ben');
  await settle();
  expect(screen.state).toMatchObject({ isCreate: true, ziZhangHao: { phone: 'ben' } });
  expect(screen.state.ziZhangHao.businessId).toBeUndefined();
});

test('what is answered after the page was left still reaches the list', async () => {
  const { screen } = await edit({ ziZhangHao: record }, { '/api/user/updateChildUser': {} });
  const told = vi.fn();
  addListener('refzizhanghao', told);
  void screen.submit();
  screen.end();
  expect(told).toHaveBeenCalledTimes(1);
  await settle();
  expect(told).toHaveBeenCalledTimes(2);
});

test('a tick turns only with the back end, and what was typed meanwhile is not lost', async () => {
  const { screen, asked, answers } = await edit({ ziZhangHao: record }, { [paths.list]: { result: [record] } });
  expect(screen.state.zhuZhangHaoFenZu).toEqual([{ ...home, isFenPei: 0 }]);
  screen.type('userName', 'Anna');
  await screen.shouQuan('c1', 0);
  await settle();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(0);
  answers['/api/user/createChildUserDeviceClassify'] = {};
  answers[paths.list] = { result: [{ ...record, listDeviceClassify: [home] }] };
  await screen.shouQuan('c1', 0);
  await settle();
  expect(screen.state.zhuZhangHaoFenZu[0]?.isFenPei).toBe(1);

  answers['/api/user/updateChildUser'] = {};
  // Another phone has given a new password.
  answers[paths.list] = { result: [{ ...record, password: 'new' }] };
  await screen.submit();
  const saved = asked.findLast(({ path }) => path === '/api/user/updateChildUser');
  expect(saved?.query).toEqual({ childName: '+86-ann', childBusinessId: 's1', password: 'new', nickName: 'Anna' });
  expect(record.userName).toBe('Ann');

  const told = vi.fn<() => void>();
  const subscription = addListener('refzizhanghao', told);
  screen.end();
  subscription.remove();
  expect(told).toHaveBeenCalledTimes(1);
});

test('a name that was saved while the password was typed no longer stands against that of another phone', async () => {
  const { screen, asked, answers } = await edit({ ziZhangHao: record });
  answers['/api/user/updateChildUser'] = () => (screen.type('password', 'new'), {});
  screen.type('userName', 'Anna');
  await screen.submit();
  answers[paths.list] = { result: [{ ...record, userName: 'Annie' }] };
  await screen.submit();
  const saved = asked.filter(({ path }) => path === '/api/user/updateChildUser').map(({ query }) => query);
  expect(saved).toMatchObject([{ nickName: 'Anna' }, { nickName: 'Annie', password: 'new' }]);
});

test.each([{}, 'none', [null, { businessId: 's1' }]])('a list that reads %j takes no page down', async result => {
  const { answers } = testBackEnd({ [paths.list]: { result } });
  const screen = new SubAccounts(testPlace<Record<string, unknown>>());
  screen.begin();
  await settle();
  expect(screen.state.zhangHaoLieBiao.map(({ phone }) => phone)).toEqual(Array.isArray(result) ? [''] : []);
  const editor = await edit({ ziZhangHao: record }, answers);
  await editor.screen.queryChildUserDeviceClassify();
  expect(editor.screen.state.ziZhangHao.businessId).toBe('s1');
});

test('the question before a deletion stays until the back end has answered', async () => {
  const { answers, asked } = testBackEnd({ [paths.list]: { result: [record] } });
  const screen = new SubAccounts(testPlace<Record<string, unknown>>());
  screen.begin();
  await settle();
  expect(screen.state.zhangHaoLieBiao).toEqual([record]);
  screen.state.deleteBusinessId = 's1';
  await screen.deleteChildUser();
  expect(screen.state.deleteBusinessId).toBe('s1');
  answers['/api/user/deleteChildUser'] = { successMsg: ['gone'] };
  // Somebody who gave up waiting asks for another one's end.
  void screen.deleteChildUser();
  screen.state.deleteBusinessId = 's2';
  await settle();
  expect(screen.state.deleteBusinessId).toBe('s2');
  screen.state.deleteBusinessId = 's1';
  answers[paths.list] = { result: null };
  await screen.deleteChildUser();
  expect(asked.find(({ path }) => path === '/api/user/deleteChildUser')).toMatchObject({
    query: { businessId: 's1' },
    text: '{}',
  });
  await settle();
  expect(screen.state).toEqual({ deleteBusinessId: undefined, zhangHaoLieBiao: [] });
  expect(toasts.middle?.text).toBe('gone');
});
