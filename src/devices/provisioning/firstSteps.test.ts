/*
 * Tests the first steps of adding a device: choosing a method, filling in the Wi-Fi form, and
 * remembering Wi-Fi passwords. The tests open a screen on a mocked phone and back end, change its
 * state or call its methods as the views would, and then compare toasts, alerts and opened routes.
 * Time is simulated, so delays pass only through advanceTime, and flushPromises lets pending
 * storage work finish before a check.
 */
import { describe, expect, test, vi } from 'vitest';

import { wifi } from '../../platform/network/wifi';
import { position } from '../../platform/position';
import { secrets } from '../../platform/storage/secrets';
import { pause } from '../../platform/timers';
import { answerAlert, alerts } from '../../shell/alerts';
import { t } from '../../shell/i18n';
import { settings } from '../../shell/settings';
import { userLoginStorageDB, wifiPasswordStorageDB } from '../../shell/storage';
import { mockSecrets, takeToast } from '../../testing/mocks';
import { MethodChooser } from './MethodChooser';
import { alertMessages, signInExpired, setUpProvisioningTest } from '../../testing/provisioning';
import { advanceTime, flushPromises } from '../../testing/time';
import { getSaveWifiPassword, saveWifiPassword } from './wifi/passwords';
import { WifiFormOverBluetooth, WifiFormOverWifi } from './wifi/WifiForm';

/**
 * The entry that holds the password history, used both to remove it and to reach its copy in the
 * mocked secure storage.
 */
const key = 'wifiPasswordHistory';

test('visitors must sign up, except for Bluetooth devices, and can continue without the permissions', async () => {
  const mocks = setUpProvisioningTest();
  mockSecrets();
  mocks.phone.permission = 'denied';
  await userLoginStorageDB.save({
    key: 'lastLoginUser',
    data: { phone: `+86-${settings.visitorAccount}` },
    expires: null,
  });
  const { screen, navigation } = await mocks.open(MethodChooser);
  expect(screen.phoneSettingsPrompt.state.scanTiShi).toMatch(/Bluetooth permission to discover/);
  screen.chooseMethod('hotspot');
  // Right after the choice there is only the toast. The sign-up route is missing here but comes
  // first in the final list, ahead of the Bluetooth one.
  expect([takeToast(), navigation.openedRoutes]).toEqual([t('LOGIN请注册账号后再使用该功能'), []]);
  await advanceTime(1000);
  screen.chooseMethod('bluetooth');
  expect(navigation.openedRoutes.map(([route]) => route)).toEqual(['ZhuCe', 'souSuoLanYaLanYaPeiZhiScreen']);
});

// In the table the third column changes the mocked phone, the fourth says whether its position is
// available, and the last lists the expected alerts. A missing network name leads to the Wi-Fi
// alert in the Bluetooth form even without a position, while a hidden name, or refused permissions
// on an iPhone, leads to the location alert.
describe('the Wi-Fi form', () => {
  // prettier-ignore
  test.each([
    ['the phone is not connected to Wi-Fi', WifiFormOverWifi, { ssid: null }, true, ['WIFIPEIZHI连接WIFI']],
    ['the phone hides the network name because location is off', WifiFormOverWifi, { ssid: '<unknown ssid>' }, false, ['WIFIPEIZHI连接位置']],
    ['the phone is not connected to Wi-Fi, for a Bluetooth device', WifiFormOverBluetooth, { ssid: null }, false, ['WIFIPEIZHI连接WIFI']],
    ['the user refuses the permissions', WifiFormOverWifi, { permission: 'denied' }, false, []],
    ['the user refuses the permissions on an iPhone', WifiFormOverWifi, { permission: 'denied', system: 'iphone', ssid: null }, false, ['WIFIPEIZHI连接位置']],
  ] as const)('does not continue if %s', async (_, Form, phone, hasPosition, expectedAlerts) => {
    const mocks = setUpProvisioningTest();
    Object.assign(mocks.phone, phone);
    vi.spyOn(position, 'isAvailable').mockResolvedValue(hasPosition);
    const { screen, navigation } = await mocks.open<WifiFormOverWifi | WifiFormOverBluetooth>(Form);
    screen.next();
    expect([alertMessages(), takeToast(), navigation.openedRoutes]).toEqual([expectedAlerts.map(text => t(text)), t('SC1000130'), []]);
  });

  test('restores the phone’s network name if the user clears it, and keeps the typed password', async () => {
    const mocks = setUpProvisioningTest();
    mockSecrets();
    await saveWifiPassword({ ssid: 'Home', password: 'old' });
    const { screen } = await mocks.open(WifiFormOverWifi);
    // With the history gone, the lookup for the restored name finds no password, and this must not
    // blank the typed one.
    await wifiPasswordStorageDB.remove({ key });
    Object.assign(screen.state, { wifiPassword: 'new', nowWiFi: '' });
    screen.onNameBlur();
    await flushPromises();
    expect(screen.state).toMatchObject({ nowWiFi: 'Home', wifiPassword: 'new' });
  });

  test.each(['next', 'unmount'] as const)(
    'removes the stored password if the user clears the checkbox, but not that of another network; %s',
    async leave => {
      const mocks = setUpProvisioningTest();
      mockSecrets();
      for (const ssid of ['Home', 'Attic']) await saveWifiPassword({ ssid, password: 'old' });
      const { screen } = await mocks.open(WifiFormOverWifi);
      expect(screen.state).toMatchObject({ wifiPassword: 'old', isJiZhuMiMa: true });
      // Moving to another name with the checkbox cleared must not cost Attic its password: the
      // first call of next runs under that name, and Attic still has "old" at the end. Only
      // leaving under the name Home removes an entry.
      Object.assign(screen.state, { isJiZhuMiMa: false, nowWiFi: 'Attic' });
      screen.next();
      await flushPromises();
      screen.state.nowWiFi = 'Home';
      screen[leave]();
      await flushPromises();
      expect(await Promise.all(['Home', 'Attic'].map(getSaveWifiPassword))).toEqual([undefined, 'old']);
    },
  );

  test('clears the placeholder when the user starts typing, and a late network name does not replace the typed text', async () => {
    const mocks = setUpProvisioningTest();
    const delay = 9000;
    vi.spyOn(wifi, 'getCurrentNetwork').mockImplementation(() =>
      pause(delay).then(() => ({ ssid: 'Attic', band: '2.4' })),
    );
    const { screen } = await mocks.open(WifiFormOverWifi);
    const { state } = screen;
    // Collects the field's text after each step: the placeholder, empty on focus, the placeholder
    // again after a blur without input, and finally the typed "Ho", which outlasts the name
    // "Attic" that arrives after nine seconds.
    const seen = [state.nowWiFi];
    screen.onNameFocus();
    seen.push(state.nowWiFi);
    screen.onNameBlur();
    seen.push(state.nowWiFi);
    screen.onNameFocus();
    state.nowWiFi = 'Ho';
    await advanceTime(delay);
    seen.push(state.nowWiFi);
    expect(seen).toEqual(['Unconnected', '', 'Unconnected', 'Ho']);
  });

  test('fills in the network that the phone joins later, but not its saved password while the user types one', async () => {
    const mocks = setUpProvisioningTest();
    mockSecrets();
    await saveWifiPassword({ ssid: 'Attic', password: 'old' });
    mocks.phone.ssid = null;
    vi.spyOn(position, 'isAvailable').mockResolvedValue(true);
    const { state } = (await mocks.open(WifiFormOverWifi)).screen;
    state.wifiPassword = 'ne';
    // The phone joins only after the form is open and a password has been begun. One second later
    // the name is filled in, but "ne" stays although "old" is saved for Attic.
    mocks.phone.ssid = 'Attic';
    await advanceTime(1000);
    expect([state.nowWiFi, state.wifiPassword, vi.getTimerCount()]).toEqual(['Attic', 'ne', 1]);
  });

  test('opens nothing if the response arrives after the user has dismissed the overlay', async () => {
    const mocks = setUpProvisioningTest();
    mocks.backEnd.answers['/api/user/getCurUserInfo'] = () => pause(5000).then(() => ({}));
    const { screen, navigation } = await mocks.open(WifiFormOverWifi);
    screen.next();
    await advanceTime(1000);
    // The overlay is dismissed after one second, while the answer takes five; the later advance
    // goes well past its arrival.
    screen.state.isLoading = false;
    await advanceTime(5000);
    expect(navigation.openedRoutes).toEqual([]);
  });

  // The columns are the entered name, the back end's answer, the expected number of requests, and
  // whether a question appears. A refusal still proves that the back end can be reached, so no
  // question follows; undefined stands for no answer. The last two rows send no request at all.
  test.each([
    ['the back end refuses the test request', 'Home', signInExpired, 1, false],
    ['the back end does not respond', 'Home', undefined, 1, true],
    ['the name differs from the phone’s network', '', undefined, 0, false],
    ['the phone is on the module’s hotspot', 'RavidoriVuzered', {}, 0, true],
  ])('continues, in some cases after a confirmation, if %s', async (_, ssid, answer, requestCount, asksToConfirm) => {
    const mocks = setUpProvisioningTest();
    mockSecrets();
    mocks.backEnd.answers['/api/user/getCurUserInfo'] = () => answer;
    const { screen, navigation } = await mocks.open(WifiFormOverWifi, { tianJiaSheBeiModel: 2, returnData: undefined });
    screen.state.nowWiFi = ssid;
    screen.next();
    await flushPromises();
    const hasQuestion = alertMessages().join().endsWith('Use this network anyway?');
    expect([mocks.backEnd.requests.length, hasQuestion, navigation.openedRoutes.length]).toEqual([
      requestCount,
      asksToConfirm,
      asksToConfirm ? 0 : 1,
    ]);
    // Presses the last button of the question. Without an alert the optional chaining passes
    // undefined, so the same final check serves the rows with and without a question: one route,
    // with the missing returnData turned into null.
    answerAlert(alerts[0]?.buttons.at(-1));
    expect(navigation.openedRoutes).toEqual([
      [
        'LianJieDiErBuScreen',
        { wifiSSID: ssid, wifiPassword: '', tianJiaSheBeiModel: 2, returnData: null, naming: {} },
      ],
    ]);
  });
});

test('remembers up to twenty passwords, and loses none if the storage fails', async () => {
  const storedSecrets = mockSecrets();
  await wifiPasswordStorageDB.remove({ key });
  // Saves net0 to net19, repeats net0 and net1, then adds net20 as the twenty-first name.
  // Repeating does not renew an entry's place, so net0 is the one dropped. Changing net2
  // afterwards replaces its entry and pushes out nothing, which is why net1 remains. NET2 finds
  // nothing because names are case-sensitive.
  for (const n of [...Array(20).keys(), 0, 1, 20]) await saveWifiPassword({ ssid: `net${n}`, password: `p${n}` });
  await saveWifiPassword({ ssid: 'net2', password: 'new' });
  expect(await Promise.all(['net0', 'net1', 'net2', 'NET2', 'net20'].map(getSaveWifiPassword))).toEqual([
    undefined,
    'p1',
    'new',
    undefined,
    'p20',
  ]);

  // Simulates a restart of the app: the passwords are only in the secure storage.
  const stored = storedSecrets.get(key)!;
  // The value is read before the removal and put back after it, so the secure storage is certain
  // to hold it.
  await wifiPasswordStorageDB.remove({ key });
  storedSecrets.set(key, stored);
  // Three reads in a row fail while "other" is being saved. The new password is then given up,
  // since writing a history with only that entry would wipe out the ones that could not be read;
  // net1 is still there afterwards.
  for (let tries = 0; tries < 3; tries++) vi.mocked(secrets.get).mockRejectedValueOnce(new Error('locked'));
  await saveWifiPassword({ ssid: 'other', password: 'x' });
  expect(await Promise.all(['net1', 'other'].map(getSaveWifiPassword))).toEqual(['p1', undefined]);
});
