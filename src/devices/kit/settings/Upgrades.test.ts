import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { toasted } from '../../../testing/desk';
import { confirm, mac, type PageName, sent, testThermostatSettings } from '../../../testing/thermostatSettings';

const { desk, open, say } = testThermostatSettings();

const refresh = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":1700000000}`;

const iap = (rest: string) => () => say('ClientProducerToServer', `{"method":"iap",${rest}}`);
const online = () => say('returnisonline', '{"isOnLine":true,"version":"V1.3.5"}');
const silence = (ms: number) => () => vi.advanceTimersByTime(ms);
const failed = 'upgrade fails, error code: ';
const commands = {
  wifi: `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/wifi.bin"}`,
  firmware: `ServerProducerToClient 1 {"method":"download","MAC":"${mac}","codeurl":"http://x/chip.bin","param":[20481,124]}`,
};

type Case = [
  row: 'wifi' | 'firmware',
  what: string,
  page: PageName,
  then: (() => unknown)[],
  cover: string | false,
  toast?: string,
  out?: string,
];
test.each<Case>([
  [
    'wifi',
    'waits',
    'thermostat',
    [silence(179_000), () => say('returnisonline', '{"isOnLine":false}')],
    'In the request ...',
  ],
  [
    'wifi',
    'succeeds',
    'thermostat',
    [() => say('returnupdate', '{"update":"2"}')],
    false,
    ' Upgrade completed',
    refresh,
  ],
  ['wifi', 'fails', 'thermostat', [() => say('returnupdate', '{"update":5}')], false, `${failed}5`],
  ['wifi', 'ends with the module online', 'page04', [online], false],
  ['wifi', 'outlasts the module online', 'page03', [online], 'In the request ...'],
  ['wifi', 'times out', 'thermostat', [silence(180_000)], false, 'Operation timeout'],
  [
    'firmware',
    'goes on',
    'regulator',
    [iap('"code":1,"err":0'), silence(299_000), iap('"code":"3","err":0'), silence(299_000)],
    '\nDownload firmware\nStart upgrade',
  ],
  ['firmware', 'succeeds', 'thermostat', [iap('"code":7,"err":0')], false, undefined, refresh],
  ['firmware', 'fails without a code', 'thermostat', [iap('"code":7')], false, `${failed}--`],
  ['firmware', 'times out', 'thermostat', [silence(300_000)], false, 'Operation timeout'],
])('%s %s', async (row, _, page, then, cover, toast, out) => {
  const { screen, tap } = await open(page);
  const { state } = screen.line.upgrades[row === 'wifi' ? 'wifi' : 'product'];
  tap(row);
  expect(sent()).toEqual([]);
  confirm();
  expect(sent()).toEqual([commands[row]]);
  for (const step of then) step();
  expect([state.isShengJiVisable && state.shengJiTiShi, toasted(), sent()]).toEqual([cover, toast, out ? [out] : []]);
});

test('the version goes out with its leading zero, and not to a device that has it by then', async () => {
  desk.config['GUJIANBANBENWT 01'] = 'V0.1.1';
  const { tap } = await open('thermostat');
  tap('firmware');
  confirm();
  expect(sent()[0]).toContain('"param":[20481,011]}');
  tap('wifi');
  online();
  confirm();
  expect([toasted(), sent()]).toEqual(['It is the latest version', []]);
});

test.each<[string, typeof desk.config, object]>([
  ['a lost address', { 'GJURLWT 01': undefined }, {}],
  ['a version that is more than digits', { 'GUJIANBANBENWT 01': '2.0.0],"x":[1' }, {}],
  ['no model code', { 'GUJIANBANBEN--': 'WT 01' }, { chanPinXingHao: null }],
])('nothing is asked or sent with %s', async (_, keys, params) => {
  Object.assign(desk.config, keys);
  const { tap } = await open('thermostat', params);
  alerts.clear();
  tap('firmware');
  expect([alerts.length, toasted(), sent()]).toEqual([0, `${failed}--`, []]);
});
