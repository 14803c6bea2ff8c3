/** The settings pages of thermostats as a person would open them, with a broker, a back end and a keyboard in the test's hands. */
import { afterEach, beforeEach, onTestFinished, vi } from 'vitest';

import type { ThermostatSettingsParams } from '../devices/kit/settings/params';
import { pages } from '../devices/thermostat/settings/pages';
import { RegulatorSettings } from '../devices/thermostat/settings/RegulatorSettings';
import { ThermostatSettings } from '../devices/thermostat/settings/ThermostatSettings';
import { alerts, answerAlert } from '../shell/alerts';
import { addListener } from '../shell/events';
import { globals } from '../shell/globals';
import { speak } from '../shell/i18n';
import { toasts } from '../widgets/overlay/overlays';
import { type Asked, brokerSteps, testBackEnd, testBroker, testKeyboard, testPlace } from './desk';
import { testRows } from './rows';

export const mac = 'A4:C1:38:00:01:00';
export const status = (places: Record<number, unknown>) => Object.assign(Array<unknown>(20).fill(9), places);
export const handedOver = {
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
  wenDuParam: status({ 1: 'M', 4: 'F', 20: '1', 21: '0' }),
  remoteIP: '10.0.0.5',
  realIp: '10.0.0.7',
};

const record = '[["上海","Shanghai"],27,"1",2,[0,112,5,9600]]';

export const sent = () => brokerSteps(mac);
export const settle = () => vi.advanceTimersByTimeAsync(10);
export const confirm = () => answerAlert(alerts[0]!.buttons.at(-1));
export const told = (method: string, param: string) =>
  `APPWT 1 {"method":"${method}","param":${param},"time":1700000000}`;
/** What every page begins with. */
export const linking = [
  '+PROWT 1',
  '+returnisonline 1',
  '+returnupdate 1',
  '+ClientProducerToServer 1',
  '+wifimodulereturn 0',
  'wifimodulewrite 1 {"method":"rd"}',
];
export const find = told('find', '""');

export type PageName = keyof typeof pages | 'regulator';

/** Called once at the top of a test file. */
export function testThermostatSettings() {
  const surroundings = () => ({
    broker: testBroker(),
    hideKeyboard: testKeyboard(),
    /** A key that stands here as `undefined` gets no answer. */
    config: {
      GUJIANBANBEN20481: 'WT 01',
      'GUJIANBANBENWT 01': '1.2.4',
      'GJURLWT 01': 'http://x/chip.bin',
    } as Record<string, string | null | undefined>,
    backEnd: testBackEnd({
      '/api/user/getSysConfig': ({ query: { configKey = '' } }: Asked) =>
        configKey in desk.config && desk.config[configKey] === undefined
          ? undefined
          : { success: false, result: desk.config[configKey] },
      '/api/userDevice/getDeviceInfo': { result: { smsNotice: '1', phoneNotice: 0 } },
    }),
    /** What the screens below have been told. */
    events: [] as string[],
  });
  const desk = {} as ReturnType<typeof surroundings>;
  beforeEach(() => {
    vi.useFakeTimers({ now: 1_700_000_000_250 });
    speak('en');
    globals.curUserPhone = '+86-13800138000';
    toasts.middle = undefined;
    Object.assign(desk, surroundings());
    for (const event of ['refWenDuParam', 'refDianYuanParam', 'refDuoLuGaiLanParam', 'refSheBeiFenLei'] as const) {
      const listener = addListener(event, () => desk.events.push(event));
      onTestFinished(() => listener.remove());
    }
  });
  afterEach(() => void alerts.clear());

  const say = (word: string, text: string) => desk.broker.say(word + mac, text);
  return {
    desk,
    say,
    push: (places: Record<number, unknown>) => say('PROWT', JSON.stringify({ param: status(places) })),
    tellRecord: (param = record) => say('PROWT', `{"method":"setting","param":${param}}`),
    async open(name: PageName, params: Partial<ThermostatSettingsParams> = {}) {
      const place = testPlace<ThermostatSettingsParams>({ ...handedOver, ...params });
      const screen = name === 'regulator' ? new RegulatorSettings(place) : new ThermostatSettings(place, pages[name]);
      screen.begin();
      onTestFinished(() => screen.end());
      await settle();
      return { screen, place, asked: sent(), ...testRows(screen) };
    },
  };
}
