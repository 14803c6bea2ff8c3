import { expect, test, vi } from 'vitest';

import { alerts } from '../../../shell/alerts';
import { takeToast } from '../../../testing/mocks';
import {
  confirmAlert,
  mac,
  type PageName,
  takeCalls,
  setUpThermostatSettingsTests,
} from '../../../testing/thermostatSettings';

const { mocks, open, deliver } = setUpThermostatSettingsTests();

const refreshCommand = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":1700000000}`;

const reportProgress = (rest: string) => () => deliver('ClientProducerToServer', `{"method":"iap",${rest}}`);
const reportOnline = () => deliver('returnisonline', '{"isOnLine":true,"version":"V1.3.5"}');
const wait = (ms: number) => () => vi.advanceTimersByTime(ms);
const failurePrefix = 'upgrade fails, error code: ';
const commands = {
  wifi: `ServerProducerToClient 1 {"method":"update","MAC":"${mac}","codeurl":"http://x/wifi.bin"}`,
  firmware: `ServerProducerToClient 1 {"method":"download","MAC":"${mac}","codeurl":"http://x/chip.bin","param":[20481,124]}`,
};

type Case = [
  row: 'wifi' | 'firmware',
  what: string,
  page: PageName,
  steps: (() => unknown)[],
  expectedOverlay: string | false,
  expectedToast?: string,
  expectedCommand?: string,
];
test.each<Case>([
  [
    'wifi',
    'waits',
    'thermostat',
    [wait(179_000), () => deliver('returnisonline', '{"isOnLine":false}')],
    'In the request ...',
  ],
  [
    'wifi',
    'succeeds',
    'thermostat',
    [() => deliver('returnupdate', '{"update":"2"}')],
    false,
    ' Upgrade completed',
    refreshCommand,
  ],
  ['wifi', 'fails', 'thermostat', [() => deliver('returnupdate', '{"update":5}')], false, `${failurePrefix}5`],
  ['wifi', 'ends when the module comes online', 'page04', [reportOnline], false],
  ['wifi', 'continues after the module has come online', 'page03', [reportOnline], 'In the request ...'],
  ['wifi', 'times out', 'thermostat', [wait(180_000)], false, 'Operation timeout'],
  [
    'firmware',
    'goes on',
    'regulator',
    [reportProgress('"code":1,"err":0'), wait(299_000), reportProgress('"code":"3","err":0'), wait(299_000)],
    '\nDownload firmware\nStart upgrade',
  ],
  ['firmware', 'succeeds', 'thermostat', [reportProgress('"code":7,"err":0')], false, undefined, refreshCommand],
  ['firmware', 'fails without a code', 'thermostat', [reportProgress('"code":7')], false, `${failurePrefix}--`],
  ['firmware', 'times out', 'thermostat', [wait(300_000)], false, 'Operation timeout'],
])('an upgrade of %s %s', async (row, _, page, steps, expectedOverlay, expectedToast, expectedCommand) => {
  const { screen, tap } = await open(page);
  const { state } = screen.link.upgrades[row === 'wifi' ? 'wifi' : 'product'];
  tap(row);
  expect(takeCalls()).toEqual([]);
  confirmAlert();
  expect(takeCalls()).toEqual([commands[row]]);
  for (const step of steps) step();
  expect([state.isShengJiVisable && state.shengJiTiShi, takeToast(), takeCalls()]).toEqual([
    expectedOverlay,
    expectedToast,
    expectedCommand ? [expectedCommand] : [],
  ]);
});

test('sends the version with its leading zero, and nothing to a device that already has the latest version', async () => {
  mocks.config['GUJIANBANBENWT 01'] = 'V0.1.2';
  const { tap } = await open('page04', { chanPinGuJianVersion: 1 });
  tap('firmware');
  confirmAlert();
  expect(takeCalls()[0]).toContain('"param":[20481,012]}');
  tap('wifi');
  reportOnline();
  confirmAlert();
  expect([takeToast(), takeCalls()]).toEqual(['It is the latest version', []]);
});

test.each<[string, typeof mocks.config, object]>([
  ['an unknown download URL', { 'GJURLWT 01': undefined }, {}],
  ['a version that contains more than digits', { 'GUJIANBANBENWT 01': '2.0.0],"x":[1' }, {}],
  ['no model code', { 'GUJIANBANBEN--': 'WT 01' }, { chanPinXingHao: null }],
])('shows an error instead of starting an upgrade with %s', async (_, keys, params) => {
  Object.assign(mocks.config, keys);
  const { tap } = await open('thermostat', params);
  alerts.clear();
  tap('firmware');
  expect([alerts.length, takeToast(), takeCalls()]).toEqual([0, `${failurePrefix}--`, []]);
});
