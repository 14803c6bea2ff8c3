import { beforeEach, expect, test } from 'vitest';

import { alerts } from '../../shell/alerts';
import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { t } from '../../shell/i18n';
import { storage } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { Profile } from './Profile';
import { visitorCredentials } from '../session';

beforeEach(() => {
  globals.curUserPhone = '';
});

const userAnswer = (result: object) => ({ '/api/user/getCurUserInfo': { result } });
async function openProfile(answers: Record<string, object>) {
  const backEnd = mockBackEnd(answers);
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Profile(navigation);
  screen.mount();
  await screen.dangQianYongHuXinXi();
  return { screen, navigation, ...backEnd };
}

test('recognizes a visitor before the back end responds, and offers sub-accounts only to main accounts', async () => {
  const mainAccount = { phone: '+1-a-b@c.d', wxOpenId: 'x', parentBusinessId: null };
  const { state } = (await openProfile(userAnswer(mainAccount))).screen;
  expect(state).toMatchObject({ phone: mainAccount.phone, wxOpenId: 'x', isShowZiZhangHao: true });
  expect(
    (await openProfile(userAnswer({ ...mainAccount, parentBusinessId: 'id' }))).screen.state.isShowZiZhangHao,
  ).toBe(false);

  globals.curUserPhone = `+86-${visitorCredentials.phone}`;
  expect(new Profile(mockNavigation()).isVisitor).toBe(true);
});

test('shows the new account after the user has changed it', async () => {
  const { screen } = await openProfile(userAnswer({ phone: '+1-old@c.d' }));
  emit('accountChanged', { phone: '+1-new@c.d' });
  expect(screen.state.phone).toBe('+1-new@c.d');
});

test.each([
  ['+1-new@c.d', '+1-new@c.d'],
  // Without a dial code, the app could not sign in with the account.
  ['new-1@c.d', '+1-old@c.d'],
  ['', '+1-old@c.d'],
])('stores the account "%s" that the user has set on another phone', async (newPhone, storedPhone) => {
  mockSecrets();
  globals.curUserPhone = '+1-old@c.d';
  await storage.save({ key: 'submitLogin', data: { phone: '+1-old@c.d', loginToken: 'T' }, expires: null });
  const { navigation, answers } = await openProfile(userAnswer({ phone: '+1-old@c.d' }));
  Object.assign(answers, userAnswer({ phone: newPhone }));
  navigation.setCovered(true);
  navigation.setCovered(false);
  await new Promise(resolve => setTimeout(resolve, 10));
  expect(globals.curUserPhone).toBe(storedPhone);
  expect(await storage.load({ key: 'submitLogin' })).toEqual({ phone: storedPhone, loginToken: 'T' });
});

test('sends a new password exactly as typed, and keeps the dialog open after a refusal', async () => {
  const { screen, navigation, requests, answers } = await openProfile({
    ...userAnswer({}),
    '/api/user/updatePassword': {},
  });
  Object.assign(screen.state, { isShowXiuGaiMiMa: true, newpassword: 'a"\\', qrnewpassword: ' b' });
  answers['/api/user/updatePassword'] = { success: false, errorMsg: ['no good'] };
  await screen.xiugaimima();
  expect(requests.at(-1)?.text).toBe('{oldpassword:"",newpassword:"a\\"\\\\",qrnewpassword:" b"}');
  expect(toasts.middle?.text).toBe('no good');
  expect(screen.state).toMatchObject({ isShowXiuGaiMiMa: true, newpassword: 'a"\\' });

  delete answers['/api/user/updatePassword'];
  await screen.xiugaimima();
  expect(alerts.map(({ message }) => message)).toEqual([t('未收到答复')]);
  expect(screen.state.isShowXiuGaiMiMa).toBe(true);

  answers['/api/user/updatePassword'] = { success: false, errorMsg: ['请重新登录'] };
  await screen.xiugaimima();
  expect([navigation.openedRoutes, screen.state.isShowXiuGaiMiMa]).toEqual([[['SignedOut', undefined]], false]);

  screen.state.isShowXiuGaiMiMa = true;
  answers['/api/user/updatePassword'] = { successMsg: ['changed'] };
  await screen.xiugaimima();
  expect(toasts.middle?.text).toBe('changed');
  expect(screen.state).toMatchObject({ isShowXiuGaiMiMa: false, newpassword: '', qrnewpassword: '' });
});
