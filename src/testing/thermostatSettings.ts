/** Opens the settings pages of thermostats with a mocked broker, back end and keyboard. */
import { afterEach, beforeEach, onTestFinished, vi } from 'vitest';

import type { ThermostatSettingsParams } from '../devices/kit/settings/params';
import { pages } from '../devices/thermostat/settings/pages';
import { RegulatorSettings } from '../devices/thermostat/settings/RegulatorSettings';
import { ThermostatSettings } from '../devices/thermostat/settings/ThermostatSettings';
import { alerts, answerAlert } from '../shell/alerts';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { setLanguage } from '../shell/i18n';
import {
  type BackEndRequest,
  takeBrokerCalls,
  mockBackEnd,
  mockBroker,
  mockKeyboard,
  mockNavigation,
  clearToasts,
} from './mocks';
import { createRowTester } from './createRowTester';

export const mac = 'A4:C1:38:00:01:00';
export const createThermostatStatus = (changes: Record<number, unknown>) =>
  Object.assign(Array<unknown>(20).fill(9), changes);
export const routeParams = {
  macAddress: mac,
  sheBeiBusinessId: 'b1',
  productBusinessId: 'p1',
  nickName: 'Kiln',
  title: 'Kiln',
  zaiXian: true,
  guJianVersion: 'V1.3.3',
  guJianBanBen: 'V1.3.5',
  guJianDownLoadUrl: 'http://x/wifi.bin',
  chanPinXingHao: 20481,
  chanPinGuJianVersion: 109,
  wenDuParam: createThermostatStatus({ 1: 'M', 4: 'F', 20: '1', 21: '0' }),
  remoteIP: '10.0.0.5',
  realIp: '10.0.0.7',
};

/** The settings that the device reports: city, timezone, temperature unit, notices and bus. */
const settingRecord = '[["上海","Shanghai"],27,"1",2,[0,112,5,9600]]';

export const takeCalls = () => takeBrokerCalls(mac);
/** Waits until the mocked back end has answered, and the screen has handled the answers. */
export const waitForAnswers = () => vi.advanceTimersByTimeAsync(10);
export const confirmAlert = () => answerAlert(alerts[0]!.buttons.at(-1));
export const commandText = (method: string, param: string) =>
  `APPWT 1 {"method":"${method}","param":${param},"time":1700000000}`;
/** What every settings page sends when it opens. */
export const linkCalls = [
  '+PROWT 1',
  '+returnisonline 1',
  '+returnupdate 1',
  '+ClientProducerToServer 1',
  '+wifimodulereturn 0',
  'wifimodulewrite 1 {"method":"rd"}',
];
export const findCommand = commandText('find', '""');

export type PageName = keyof typeof pages | 'regulator';

/** Call this once at the top of a test file. */
export function setUpThermostatSettingsTests() {
  const createMocks = () => ({
    broker: mockBroker(),
    hideKeyboard: mockKeyboard(),
    /** The back end's answers by config key. The request fails for a key whose value is `undefined`. */
    config: {
      // The model's name, and the version and the URL of its latest firmware.
      GUJIANBANBEN20481: 'WT 01',
      'GUJIANBANBENWT 01': '1.2.4',
      'GJURLWT 01': 'http://x/chip.bin',
    } as Record<string, string | null | undefined>,
    backEnd: mockBackEnd({
      '/api/user/getSysConfig': ({ query: { configKey = '' } }: BackEndRequest) => {
        const isFailing = configKey in mocks.config && mocks.config[configKey] === undefined;
        return isFailing ? undefined : { success: false, result: mocks.config[configKey] };
      },
      '/api/userDevice/getDeviceInfo': { result: { smsNotice: '1', phoneNotice: 0 } },
    }),
    /** The names of the events for other screens that were emitted. */
    events: [] as string[],
  });
  const mocks = {} as ReturnType<typeof createMocks>;
  beforeEach(() => {
    vi.useFakeTimers({ now: 1_700_000_000_250 });
    setLanguage('en');
    globals.curUserPhone = '+86-13800138000';
    clearToasts();
    Object.assign(mocks, createMocks());
    for (const event of ['refWenDuParam', 'refDianYuanParam', 'refDuoLuGaiLanParam', 'refSheBeiFenLei'] as const) {
      const listener = addListener(event, () => mocks.events.push(event));
      onTestFinished(() => listener.remove());
    }
  });
  afterEach(() => void alerts.clear());

  const deliver = (topicPrefix: string, text: string) => mocks.broker.deliver(topicPrefix + mac, text);
  return {
    mocks,
    deliver,
    sendStatus: (changes: Record<number, unknown>) =>
      deliver('PROWT', JSON.stringify({ param: createThermostatStatus(changes) })),
    sendSettingRecord: (param = settingRecord) => deliver('PROWT', `{"method":"setting","param":${param}}`),
    async open(name: PageName, params: Partial<ThermostatSettingsParams> = {}) {
      const navigation = mockNavigation<ThermostatSettingsParams>({ ...routeParams, ...params });
      const screen =
        name === 'regulator' ? new RegulatorSettings(navigation) : new ThermostatSettings(navigation, pages[name]);
      screen.mount();
      onTestFinished(() => screen.unmount());
      await waitForAnswers();
      return { screen, navigation, openingCalls: takeCalls(), ...createRowTester(screen) };
    },
  };
}
