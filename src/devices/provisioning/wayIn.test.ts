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
import { Chooser } from './Chooser';
import { alertMessages, advanceTime, signInExpired, setUpAddingTest } from '../../testing/adding';
import { getSaveWifiPassword, saveWifiPassword } from './wifi/passwords';
import { WifiFormOverBluetooth, WifiFormOverWifi } from './wifi/WifiForm';

const key = 'wifiPasswordHistory';

test('the visitor is sent to the registration, except over Bluetooth; a refused permission bars nothing', async () => {
  const mocks = setUpAddingTest();
  mockSecrets();
  mocks.phone.permission = 'denied';
  await userLoginStorageDB.save({ key: 'lastLoginUser', data: { phone: `+86-${settings.visitorAccount}` } });
  const { screen, navigation } = await mocks.open(Chooser);
  expect(screen.question.state.scanTiShi).toMatch(/Bluetooth permission to discover/);
  screen.choose('hotspot');
  expect([takeToast(), navigation.openedRoutes]).toEqual([t('LOGIN请注册账号后再使用该功能'), []]);
  await advanceTime(1000);
  screen.choose('bluetooth');
  expect(navigation.openedRoutes.map(([route]) => route)).toEqual(['ZhuCe', 'souSuoLanYaLanYaPeiZhiScreen']);
});

describe('the Wi-Fi form', () => {
  // prettier-ignore
  test.each([
    ['no name, with a position', WifiFormOverWifi, { ssid: null }, true, ['WIFIPEIZHI连接WIFI']],
    ['a hidden name, without one', WifiFormOverWifi, { ssid: '<unknown ssid>' }, false, ['WIFIPEIZHI连接位置']],
    ['the same over Bluetooth', WifiFormOverBluetooth, { ssid: null }, false, ['WIFIPEIZHI连接WIFI']],
    ['a refusal', WifiFormOverWifi, { permission: 'denied' }, false, []],
    ['a refusal on an iPhone', WifiFormOverWifi, { permission: 'denied', system: 'iphone', ssid: null }, false, ['WIFIPEIZHI连接位置']],
  ] as const)('after %s it does not go on', async (_, Form, phone, knowsWhere, told) => {
    const mocks = setUpAddingTest();
    Object.assign(mocks.phone, phone);
    vi.spyOn(position, 'available').mockResolvedValue(knowsWhere);
    const { screen, navigation } = await mocks.open<WifiFormOverWifi | WifiFormOverBluetooth>(Form);
    screen.next();
    expect([alertMessages(), takeToast(), navigation.openedRoutes]).toEqual([told.map(text => t(text)), t('SC1000130'), []]);
  });

  test('an emptied name gives way to the phone’s, and the typed password stays', async () => {
    const mocks = setUpAddingTest();
    mockSecrets();
    await saveWifiPassword({ ssid: 'Home', password: 'old' });
    const { screen } = await mocks.open(WifiFormOverWifi);
    await wifiPasswordStorageDB.remove({ key });
    Object.assign(screen.state, { wifiPassword: 'new', nowWiFi: '' });
    screen.onNameBlur();
    await advanceTime();
    expect(screen.state).toMatchObject({ nowWiFi: 'Home', wifiPassword: 'new' });
  });

  test('another name is typed into an empty field, and left alone by the one that the phone tells late', async () => {
    const mocks = setUpAddingTest();
    const late = 9000;
    vi.spyOn(wifi, 'current').mockImplementation(() => pause(late).then(() => ({ ssid: 'Attic', band: '2.4' })));
    const { screen } = await mocks.open(WifiFormOverWifi);
    const { state } = screen;
    const seen = [state.nowWiFi];
    screen.onNameFocus();
    seen.push(state.nowWiFi);
    screen.onNameBlur();
    seen.push(state.nowWiFi);
    screen.onNameFocus();
    state.nowWiFi = 'Ho';
    await advanceTime(late);
    seen.push(state.nowWiFi);
    expect(seen).toEqual(['Unconnected', '', 'Unconnected', 'Ho']);
  });

  test('a network that the phone joins later is named, and leaves the password that is being typed', async () => {
    const mocks = setUpAddingTest();
    mockSecrets();
    await saveWifiPassword({ ssid: 'Attic', password: 'old' });
    mocks.phone.ssid = null;
    vi.spyOn(position, 'available').mockResolvedValue(true);
    const { state } = (await mocks.open(WifiFormOverWifi)).screen;
    state.wifiPassword = 'ne';
    mocks.phone.ssid = 'Attic';
    await advanceTime(1000);
    expect([state.nowWiFi, state.wifiPassword, vi.getTimerCount()]).toEqual(['Attic', 'ne', 1]);
  });

  test('an answer that comes after "back" opens nothing', async () => {
    const mocks = setUpAddingTest();
    mocks.backEnd.answers['/api/user/getCurUserInfo'] = () => pause(5000).then(() => ({}));
    const { screen, navigation } = await mocks.open(WifiFormOverWifi);
    screen.next();
    await advanceTime(1000);
    screen.state.isLoading = false;
    await advanceTime(5000);
    expect(navigation.openedRoutes).toEqual([]);
  });

  test.each([
    ['a refusal of the probe', 'Home', signInExpired, 1, false],
    ['no answer to it', 'Home', undefined, 1, true],
    ['another network', '', undefined, 0, false],
    ['the hotspot', 'RavidoriVuzered', {}, 0, true],
  ])('it goes on after %s', async (_, ssid, answer, probes, asks) => {
    const mocks = setUpAddingTest();
    mockSecrets();
    mocks.backEnd.answers['/api/user/getCurUserInfo'] = () => answer;
    const { screen, navigation } = await mocks.open(WifiFormOverWifi, { tianJiaSheBeiModel: 2, returnData: undefined });
    screen.state.nowWiFi = ssid;
    screen.next();
    await advanceTime();
    expect([mocks.backEnd.requests.length, alerts.length > 0, navigation.openedRoutes.length]).toEqual([
      probes,
      asks,
      asks ? 0 : 1,
    ]);
    answerAlert(alerts[0]?.buttons.at(-1));
    expect(navigation.openedRoutes).toEqual([
      [
        'LianJieDiErBuScreen',
        { wifiSSID: ssid, wifiPassword: '', tianJiaSheBeiModel: 2, returnData: null, naming: {} },
      ],
    ]);
  });
});

test('twenty passwords are remembered in their places, and a failing store wipes none', async () => {
  const kept = mockSecrets();
  await wifiPasswordStorageDB.remove({ key });
  for (const n of [...Array(20).keys(), 0, 1, 20]) await saveWifiPassword({ ssid: `net${n}`, password: `p${n}` });
  await saveWifiPassword({ ssid: 'net2', password: 'new' });
  expect(await Promise.all(['net0', 'net1', 'net2', 'NET2', 'net20'].map(getSaveWifiPassword))).toEqual([
    undefined,
    'p1',
    'new',
    undefined,
    'p20',
  ]);

  // As after a restart: nothing is in memory.
  const stored = kept.get(key)!;
  await wifiPasswordStorageDB.remove({ key });
  kept.set(key, stored);
  for (let tries = 0; tries < 3; tries++) vi.mocked(secrets.get).mockRejectedValueOnce(new Error('locked'));
  await saveWifiPassword({ ssid: 'other', password: 'x' });
  expect(await Promise.all(['net1', 'other'].map(getSaveWifiPassword))).toEqual(['p1', undefined]);
});
