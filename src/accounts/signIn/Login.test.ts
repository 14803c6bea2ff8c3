import { beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { I18n, setLanguage, t } from '../../shell/i18n';
import { userLangStorageDB, userLoginStorageDB, yinSiStorageDB } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { advanceTime, flushPromises } from '../../testing/time';
import { toasts } from '../../widgets/overlay/overlays';
import { Login } from './Login';
import { startSignInAttempt, visitorCredentials } from '../session';

const consent = { key: `agree${globals.dangqianVersion}` };

beforeEach(async () => {
  vi.useFakeTimers();
  mockSecrets();
  globals.needUpdate = false;
  setLanguage('en');
  await userLoginStorageDB.remove({ key: 'lastLoginUser' });
  await yinSiStorageDB.remove(consent);
});

async function openLogin(answers = {}) {
  const backEnd = mockBackEnd({ '/api/user/setLanguage': {}, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Login(navigation);
  screen.mount();
  await flushPromises();
  return { screen, state: screen.state, navigation, ...backEnd };
}

test('fills in the last account and its country, but never the visitor', async () => {
  await userLoginStorageDB.save({
    key: 'lastLoginUser',
    data: { phone: '+44-a-b@c.uk', loginToken: 'x' },
    expires: null,
  });
  const { state } = await openLogin();
  expect(state).toMatchObject({ phone: 'a-b@c.uk', password: '', textQuHaoInputValue: '+44' });
  expect(state.textQuHaoInputName).toBe('United Kingdom');
  await userLoginStorageDB.save({
    key: 'lastLoginUser',
    data: { phone: `+86-${visitorCredentials.phone}`, loginToken: 'x' },
    expires: null,
  });
  expect((await openLogin()).state).toMatchObject({
    phone: '',
    textQuHaoInputValue: '+86',
    textQuHaoInputName: 'China',
  });
});

test('applies a selected language at once, stores it and sends it to the back end', async () => {
  const { screen, state, requests, answers } = await openLogin();
  expect([state.textInputValue, state.textQuHaoInputName]).toEqual(['English', 'China']);
  delete answers['/api/user/setLanguage'];
  screen.chooseLanguage('zh_CN');
  await flushPromises();
  expect(state).toMatchObject({ locale: 'zh_CN', textInputValue: '简体中文', textQuHaoInputName: '中国' });
  expect([I18n.locale, globals.curHouDuanYuYan, t('S000006')]).toEqual(['zh', 'zh_CN', '登录']);
  expect(await userLangStorageDB.load({ key: 'userLang' })).toBe('zh');
  expect(requests.map(({ query, token }) => [query.lang, token])).toEqual([
    ['en_US', undefined],
    ['zh_CN', undefined],
  ]);
});

test('requires consent to sign in, and updates it from the checkbox, its label, the dialog and the legal documents', async () => {
  const { screen, state, requests, navigation } = await openLogin();
  expect([state.yinSiShow, state.versionRight, state.confirm]).toEqual([true, true, false]);
  screen.login();
  screen.customLogin();
  await flushPromises();
  expect([toasts.middle?.text, requests.length]).toEqual([t('LOGIN请勾选页面下方的'), 1]);

  screen.openLegalPage('YongHuXieYi');
  emit('tongYiYinSi', true);
  expect([navigation.openedRoutes[0]?.[0], state.yinSiShow, state.confirm]).toEqual(['YongHuXieYi', false, true]);
  screen.toggleConsent();
  expect(state.confirm).toBe(false);

  screen.saveYinSiStorage();
  expect((await openLogin()).state).toMatchObject({ yinSiShow: false, confirm: true });
  screen.toggleConsent();
  screen.toggleConsentAndClearStored();
  expect(state.confirm).toBe(true);
  expect((await openLogin()).state).toMatchObject({ yinSiShow: true, confirm: false });
});

test('opens the consent dialog after the update dialog, unless that stays open for 21 seconds', async () => {
  globals.needUpdate = true;
  const firstScreen = await openLogin();
  await advanceTime(20_000);
  expect(firstScreen.state.versionRight).toBe(false);
  globals.needUpdate = false;
  await advanceTime(1000);
  expect(firstScreen.state.versionRight).toBe(true);
  globals.needUpdate = true;
  const { state } = await openLogin();
  await advanceTime(21_000);
  globals.needUpdate = false;
  await advanceTime(5000);
  expect(state.versionRight).toBe(false);
});

test('sends the account without whitespace and the password exactly as typed, and shows all messages of a refusal', async () => {
  const { screen, state, requests, answers, navigation } = await openLogin({
    '/api/user/login': { success: false, errorMsg: ['one', 'two'] },
  });
  Object.assign(state, { confirm: true, phone: ' 13 8"', password: ' \\', textQuHaoInputValue: '+1' });
  screen.login();
  await flushPromises();
  expect(requests.at(-1)?.text).toBe('{dianHuaQuHao:"+1",phone:"138\\"",password:" \\\\",locale:"en_US"}');
  expect(toasts.middle?.text).toBe('one\ntwo');

  answers['/api/user/login'] = { success: false, msg: 'Please login again' };
  screen.customLogin();
  await flushPromises();
  const { phone, password } = visitorCredentials;
  expect(requests.at(-1)?.text).toBe(`{dianHuaQuHao:"+86",phone:"${phone}",password:"${password}",locale:"en_US"}`);
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

test('keeps the sign-in button busy until the latest sign-in is answered, even if a registration starts meanwhile', async () => {
  const resolveSignIns: ((body: object) => void)[] = [];
  const { screen, state } = await openLogin({
    '/api/user/login': () => new Promise(resolve => resolveSignIns.push(resolve)),
  });
  state.confirm = true;
  screen.login();
  screen.login();
  // A registration starts, from a screen above the sign-in screen.
  startSignInAttempt();
  await flushPromises();
  resolveSignIns[0]!({ success: false });
  await flushPromises();
  expect(state.busy).toBe(true);
  resolveSignIns[1]!({ success: false });
  await flushPromises();
  expect(state.busy).toBe(false);
});
