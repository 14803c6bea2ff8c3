import { beforeEach, expect, test, vi } from 'vitest';

import { emit } from '../../shell/events';
import { globals } from '../../shell/globals';
import { I18n, setLanguage, t } from '../../shell/i18n';
import { userLangStorageDB, userLoginStorageDB, yinSiStorageDB } from '../../shell/storage';
import { mockBackEnd, mockNavigation, mockSecrets } from '../../testing/mocks';
import { toasts } from '../../widgets/overlay/overlays';
import { Login } from './Login';
import { startAttempt, visitor } from '../session';

const consent = { key: `agree${globals.dangqianVersion}` };
const advanceTime = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(async () => {
  vi.useFakeTimers();
  mockSecrets();
  globals.needUpdate = false;
  setLanguage('en');
  await userLoginStorageDB.remove({ key: 'lastLoginUser' });
  await yinSiStorageDB.remove(consent);
});

async function open(answers = {}) {
  const backEnd = mockBackEnd({ '/api/user/setLanguage': {}, ...answers });
  const navigation = mockNavigation<Record<string, unknown>>();
  const screen = new Login(navigation);
  screen.mount();
  await advanceTime();
  return { screen, state: screen.state, navigation, ...backEnd };
}

test('the last account is offered with its country, the visitor never', async () => {
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { phone: '+44-a-b@c.uk', loginToken: 'x' } });
  const { state } = await open();
  expect(state).toMatchObject({ phone: 'a-b@c.uk', password: '', textQuHaoInputValue: '+44' });
  expect(state.textQuHaoInputName).toBe('United Kiongdom');
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { phone: `+86-${visitor.phone}`, loginToken: 'x' } });
  expect((await open()).state).toMatchObject({ phone: '', textQuHaoInputValue: '+86', textQuHaoInputName: 'China' });
});

test('a language is taken at once, kept, and told to the back end', async () => {
  const { screen, state, requests, answers } = await open();
  expect([state.textInputValue, state.textQuHaoInputName]).toEqual(['English', 'China']);
  delete answers['/api/user/setLanguage'];
  screen.chooseLanguage('zh_CN');
  await advanceTime();
  expect(state).toMatchObject({ locale: 'zh_CN', textInputValue: '简体中文', textQuHaoInputName: '中国' });
  expect([I18n.locale, globals.curHouDuanYuYan, t('S000006')]).toEqual(['zh', 'zh_CN', '登录']);
  expect(await userLangStorageDB.load({ key: 'userLang' })).toBe('zh');
  expect(requests.map(({ query, token }) => [query.lang, token])).toEqual([
    ['en_US', undefined],
    ['zh_CN', undefined],
  ]);
});

test('nobody signs in without consent, which has five ways to come and go', async () => {
  const { screen, state, requests, navigation } = await open();
  expect([state.yinSiShow, state.versionRight, state.confirm]).toEqual([true, true, false]);
  screen.login();
  screen.customLogin();
  await advanceTime();
  expect([toasts.middle?.text, requests.length]).toEqual([t('LOGIN请勾选页面下方的'), 1]);

  screen.openLegalPage('YongHuXieYi');
  emit('tongYiYinSi', true);
  expect([navigation.openedRoutes[0]?.[0], state.yinSiShow, state.confirm]).toEqual(['YongHuXieYi', false, true]);
  screen.toggleConsent();
  expect(state.confirm).toBe(false);

  screen.saveYinSiStorage();
  expect((await open()).state).toMatchObject({ yinSiShow: false, confirm: true });
  screen.toggleConsent();
  screen.toggleAndForgetConsent();
  expect(state.confirm).toBe(true);
  expect((await open()).state).toMatchObject({ yinSiShow: true, confirm: false });
});

test('while an update is urged the consent waits, for 21 seconds at most', async () => {
  globals.needUpdate = true;
  const early = await open();
  await advanceTime(20_000);
  expect(early.state.versionRight).toBe(false);
  globals.needUpdate = false;
  await advanceTime(1000);
  expect(early.state.versionRight).toBe(true);
  globals.needUpdate = true;
  const { state } = await open();
  await advanceTime(21_000);
  globals.needUpdate = false;
  await advanceTime(5000);
  expect(state.versionRight).toBe(false);
});

test('a sign-in sends the account without its blanks and the password as it was typed, and shows all that a refusal says', async () => {
  const { screen, state, requests, answers, navigation } = await open({
    '/api/user/login': { success: false, errorMsg: ['one', 'two'] },
  });
  Object.assign(state, { confirm: true, phone: ' 13 8"', password: ' \\', textQuHaoInputValue: '+1' });
  screen.login();
  await advanceTime();
  expect(requests.at(-1)?.text).toBe('{dianHuaQuHao:"+1",phone:"138\\"",password:" \\\\",locale:"en_US"}');
  expect(toasts.middle?.text).toBe('one\ntwo');

  answers['/api/user/login'] = { success: false, msg: 'Please login again' };
  screen.customLogin();
  await advanceTime();
  const { phone, password } = visitor;
  expect(requests.at(-1)?.text).toBe(`{dianHuaQuHao:"+86",phone:"${phone}",password:"${password}",locale:"en_US"}`);
  expect(navigation.openedRoutes).toEqual([['SignedOut', undefined]]);
});

test('the button waits for its newest answer, also when something else has been tried meanwhile', async () => {
  const answer: ((body: object) => void)[] = [];
  const { screen, state } = await open({ '/api/user/login': () => new Promise(resolve => answer.push(resolve)) });
  state.confirm = true;
  screen.login();
  screen.login();
  // A registration from the page above.
  startAttempt();
  await advanceTime();
  answer[0]!({ success: false });
  await advanceTime();
  expect(state.busy).toBe(true);
  answer[1]!({ success: false });
  await advanceTime();
  expect(state.busy).toBe(false);
});
