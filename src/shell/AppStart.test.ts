/*
 * Runs the whole start of the app against a mocked back end and fake timers, and checks `state`,
 * `globals`, the requests and the alerts. Each test prepares stored data and answers, calls
 * `start.start()` and moves the clock, because the steps of the start wait for timers and
 * promises. Storage, `globals`, `settings` and the list of alerts are shared by the tests, so
 * stored values are removed after each test and open alerts are answered or taken out.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { phone } from '../platform/phone';
import { type BackEndRequest, mockBackEnd, mockBroker, mockSecrets } from '../testing/mocks';
import { advanceTime, flushPromises } from '../testing/time';
import { alerts, answerAlert } from './alerts';
import { AppStart, phoneLanguage } from './AppStart';
import { emit } from './events';
import { globals } from './globals';
import { settings } from './settings';
import { noExpiry, storage, userLangStorageDB } from './storage';

const currentVersion = { versionName: '2.2.23', isIosOnline: 1, message: '' };
/**
 * The answers that let a start run to its end. `version` can be a function, which lets a test
 * change the answer between requests.
 */
const answers = (version: object | ((request: BackEndRequest) => object | undefined) = currentVersion) => ({
  '/api/guanggao/guangGaoInfo': {},
  '/api/guanggao/guangGaoInfoV2': { isopen: false, andorid: false },
  '/api/user/setLanguage': {},
  '/api/appupdate/getVersion': version,
});

let start: AppStart;
beforeEach(() => {
  // All mocks have to be in place before `start.start()`, which reads the phone's languages and
  // starts timers at once. The first language is English, so a test that sees 'zh' knows that it
  // came from storage.
  mockSecrets();
  vi.useFakeTimers();
  mockBroker();
  vi.spyOn(phone, 'languages').mockReturnValue(['en-GB', 'zh-CN']);
  start = new AppStart();
});
afterEach(async () => {
  // Removes the event listeners and stops the polling. Otherwise the `AppStart` of an earlier test
  // would still react to the events of the next one.
  start.stop();
  await storage.remove({ key: 'submitLogin' });
  await userLangStorageDB.remove({ key: 'userLang' });
});

// Only the first tag counts: German before Chinese gives English. An empty list gives English too.
test.each([
  [['zh-Hant-TW'], 'zh'],
  [['de-DE', 'zh-CN'], 'en'],
  [[], 'en'],
])('with the phone languages %j, the app starts in "%s"', (tags, language) =>
  expect(phoneLanguage(tags)).toBe(language),
);

test('waits for the network, then sends the language, checks the version and restores the login', async () => {
  void userLangStorageDB.save({ key: 'userLang', data: 'zh', expires: noExpiry });
  void storage.save({ key: 'submitLogin', data: { phone: '+86-138', loginToken: 'T' }, expires: noExpiry });
  const { requests, answers: backEndAnswers } = mockBackEnd();
  start.start();
  expect(start.state).toMatchObject({ signedIn: '999', bootCover: true });
  // Without answers, the probe of the network fails and is repeated. The clock then stops at 9,900
  // ms and at 10,100 ms, just before and just after `answerTimeout`.
  await advanceTime(6000);
  expect(requests).toHaveLength(3);
  await advanceTime(3900);
  expect(start.state.isNetworkMissing).toBe(false);
  await advanceTime(200);
  // The message has the language that the user has chosen, although the start hasn't continued yet.
  expect([start.state.isNetworkMissing, globals.curYuYan]).toEqual([true, 'zh']);
  // Changes the object that the mock reads, so the next probe succeeds.
  Object.assign(backEndAnswers, answers());
  await advanceTime(2000);
  expect(start.state.isNetworkMissing).toBe(false);
  // The first four requests are failed probes. The fifth is the probe that succeeds, and the start
  // continues from there. No token is sent, because the login is restored last.
  expect(requests.slice(4).map(({ path, query, token }) => [path.split('/').at(-1), query.lang, token])).toEqual([
    ['guangGaoInfo', undefined, undefined],
    ['guangGaoInfoV2', undefined, undefined],
    ['setLanguage', 'zh_CN', undefined],
    ['getVersion', 'zh_CN', undefined],
  ]);
  expect(requests.at(-1)).toMatchObject({ field: 'param', text: "{appid:'1001'}" });
  expect(start.state).toMatchObject({ signedIn: 'true', bootCover: false });
  expect(globals).toMatchObject({
    headerToken: 'T',
    curUserPhone: '+86-138',
    curYuYan: 'zh',
    curHouDuanYuYan: 'zh_CN',
  });
});

test.each([
  ['that was never stored', undefined],
  ['without a token', { phone: '+86-138' }],
  ['with the token "undefined"', { phone: '+86-138', loginToken: 'undefined' }],
  ['that is no record', 'x'],
])('with a login %s, the app starts signed out', async (_, record) => {
  // The text "undefined" needs its own case, since it is truthy and would otherwise pass as a
  // token.
  if (record) void storage.save({ key: 'submitLogin', data: record, expires: null });
  mockBackEnd(answers());
  start.start();
  await advanceTime(100);
  expect(start.state).toMatchObject({ signedIn: 'false', bootCover: false });
  const { loginEpoch } = start.state;
  // Each sign-in counts, even if the user is already signed in, so two events raise `loginEpoch`
  // by 2.
  emit('USER_LOGIN_SUCCESS');
  emit('USER_LOGIN_SUCCESS');
  expect(start.state).toMatchObject({ signedIn: 'true', loginEpoch: loginEpoch + 2 });
  emit('USER_LOGOUT');
  expect(start.state.signedIn).toBe('false');
});

// The installed version lies between the first and the third row: '2.2.3' is newer than '2.2.23'
// because "3" comes after "2", and '2.10.0' is older because "1" comes before "2". For a newer
// version, `isIosOnline` becomes '1' whatever was sent.
test.each([
  // Versions are compared as texts.
  ['2.2.23', 1, false, 1],
  ['2.10.0', 0, false, 0],
  ['2.2.3', 1, true, '1'],
  ['2.3.0', 0, false, '1'],
])(
  'with version %s and `isIosOnline` %j in the back end, offers an update: %s',
  async (versionName, isIosOnline, offered, shown) => {
    mockBackEnd(answers({ versionName, isIosOnline, message: 'faster|calmer' }));
    start.start();
    await advanceTime(100);
    expect(globals).toMatchObject({ needUpdate: offered, isIosOnline: shown });
    // The start goes on to the login without waiting for an answer to the alert.
    expect(start.state.signedIn).toBe('false');
    expect(alerts).toHaveLength(offered ? 1 : 0);
    if (!offered) return;
    expect(alerts[0]).toMatchObject({
      title: 'Update prompt ',
      message: 'This update is as follows:\nfaster\ncalmer\n\nPlease go to the App Store to download',
    });
    answerAlert(alerts[0]!.buttons[0]!);
    expect(globals.needUpdate).toBe(false);
  },
);

test.each([undefined, null, ''])('offers an update without notes if its message is %j', async message => {
  mockBackEnd(answers({ versionName: '3', isIosOnline: 1, message }));
  start.start();
  await advanceTime(100);
  // The message is read inside the `try` of the version check, so an error there would count as a
  // failed check and end in `requestFail`.
  expect(start.state).toMatchObject({ requestFail: false, signedIn: 'false' });
  expect(alerts.map(alert => alert.message)).toEqual(['Please go to the App Store to download']);
  answerAlert();
});

test.each([
  ['mimarket', ['mimarket://details?id=com.kopr']],
  ['market', ['mimarket://details?id=com.kopr', 'market://details?id=com.kopr']],
  [
    'http',
    ['mimarket://details?id=com.kopr', 'market://details?id=com.kopr', expect.stringMatching(/^http.*=com.kopr$/)],
  ],
])(
  'opens the brand’s app store, any other store or a web page, whichever the phone can open first (here "%s")',
  async (known, opened) => {
    vi.spyOn(phone, 'brand').mockReturnValue('Redmi');
    // Rejects every link but the known one, so `goToMarket` moves on to the next. The calls show
    // the order of the attempts.
    const openLink = vi.spyOn(phone, 'openUrl').mockImplementation(async url => {
      if (!url.startsWith(`${known}:`)) throw new Error('nothing opens it');
    });
    mockBackEnd(answers({ versionName: '3', isIosOnline: 1, message: '' }));
    start.start();
    await advanceTime(100);
    answerAlert(alerts[0]!.buttons[1]!);
    // The button doesn't wait for `goToMarket`, so its promises have to be flushed first.
    await flushPromises();
    expect(openLink.mock.calls.flat()).toEqual(opened);
  },
);

test.each([
  ['https://apps.apple.com/app/id1234567890', true, []],
  ['https://apps.apple.com/app/id1234567890', false, ['Please open the App Store, and search for this app there.']],
  [undefined, true, ['Please open the App Store, and search for this app there.']],
])('iPhones open the page %s in the App Store (%s), or say where to look', async (appleStorePage, opens, messages) => {
  Object.assign(settings, { appleStorePage });
  vi.spyOn(phone, 'brand').mockReturnValue('Apple');
  const openLink = vi.spyOn(phone, 'openUrl').mockImplementation(async () => {
    if (!opens) throw new Error('the App Store is not allowed');
  });
  mockBackEnd(answers({ versionName: '3', isIosOnline: 1 }));
  start.start();
  await advanceTime(100);
  answerAlert(alerts[0]!.buttons[1]!);
  await flushPromises();
  expect(openLink.mock.calls.flat()).toEqual(appleStorePage ? [appleStorePage] : []);
  // `splice(0)` also empties the shared list, so the message doesn't stay for the next test.
  expect(alerts.splice(0).map(({ message }) => message)).toEqual(messages);
});

test('offers a retry after six failed version checks, and after the next failure immediately', async () => {
  let version: object | undefined;
  const { requests } = mockBackEnd(answers(() => version));
  const checks = () => requests.filter(({ path }) => path.endsWith('getVersion')).length;
  start.start();
  // Checks run at about 0, 500, 1,000, 1,500 and 2,000 ms, which makes five by 2,400 ms. The
  // sixth, at 2,500 ms, uses up the five repeats.
  await advanceTime(2400);
  expect([checks(), start.state.requestFail]).toEqual([5, false]);
  await advanceTime(200);
  expect([checks(), start.state.requestFail]).toEqual([6, true]);
  // `retry` doesn't reset the count of repeats, so a single further failure shows the error again.
  start.retry();
  await advanceTime(100);
  expect([checks(), start.state.requestFail]).toEqual([7, true]);
  version = currentVersion;
  start.retry();
  await advanceTime(100);
  expect(start.state).toMatchObject({ requestFail: false, signedIn: 'false' });
});

test.each([
  ['/api/user/setLanguage', false, 1],
  ['/api/user/setLanguage', true, 1],
  ['/api/appupdate/getVersion', false, 1],
  ['/api/appupdate/getVersion', true, 2],
])(
  'without an answer from %s, offers a retry, and continues with a late answer unless the user has retried (%s)',
  async (path, isRetried, checks) => {
    // The executor of a promise runs at once, so `answerLate` is set before its first use, which
    // the compiler can't see.
    let answerLate!: (answer: object) => void;
    const late = new Promise<object>(resolve => (answerLate = resolve));
    const { requests, answers: back } = mockBackEnd({ ...answers(), [path]: () => late });
    start.start();
    await advanceTime(9000);
    expect(start.state).toMatchObject({ requestFail: false, signedIn: '999' });
    await advanceTime(1100);
    expect(start.state).toMatchObject({ requestFail: true, bootCover: false });
    if (isRetried) {
      Object.assign(back, answers());
      start.retry();
      await advanceTime(100);
    }
    answerLate(currentVersion);
    await advanceTime(100);
    expect(start.state).toMatchObject({ requestFail: false, signedIn: 'false' });
    // After a retry, the late answer must not continue the old start. An unanswered version check
    // plus the one of the retry makes 2; if the language was unanswered, only the retry gets as
    // far as the check.
    expect(requests.filter(request => request.path.endsWith('getVersion'))).toHaveLength(checks);
  },
);
