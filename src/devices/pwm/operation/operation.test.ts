import { expect, test } from 'vitest';

import { takeBrokerCalls, takeToast } from '../../../testing/mocks';
import { createRowTester } from '../../../testing/createRowTester';
import { dual } from '../generatorKinds';
import { mac, setUpGeneratorTests } from '../../../testing/generator';
import { advanceTime } from '../../../testing/time';

const { mocks, sendReport, openGenerator, takeOutcome } = setUpGeneratorTests();
const setting = [1201, 109, 0, 1, 0, 4, 1, 0, 600];

async function openSettings(config: Record<string, string>, guJianBanBen?: string, first = setting) {
  mocks.backEnd.answers['/api/user/getSysConfig'] = ({ query }) => ({ result: config[query['configKey']!] ?? null });
  const generator = openGenerator(dual, { guJianBanBen, guJianDownLoadUrl: 'http://wifi' });
  sendReport('SETTING', first);
  const page = generator.openOperation();
  sendReport('SETTING', setting);
  await advanceTime(100);
  takeOutcome();
  return { page, ...createRowTester(page) };
}

test('shows the settings, sends commands for the switches, and opens the firmware upgrade', async () => {
  const config = { GUJIANBANBEN1201: 'P2', GUJIANBANBENP2: 'V1.0.10', GJURLP2: 'http://chip' };
  const { page, lines, line, tap } = await openSettings(config, 'V1.2.0');
  expect(lines().join('|')).toBe(
    '# Product info|Product name=Bench>|WiFi firmware version--=Last V1.2.0>|PWM Model=P2|PWM Firmware Version1.0.9=Last V1.0.10>|' +
      '# Product settings|External signal mode|01&02 independent control=on|Key Lock=off|LCD Backlight|Buzzer=on|' +
      'Time Control Switch=off|Output time limit|ble connect=Unconnected>',
  );
  for (const id of ['OUTMODE', 'LOCK', 'LOCK', 'firmware']) tap(id);
  sendReport('SETTING', [1201, 200]);
  expect([takeOutcome(), line('firmware')]).toEqual(['OUTMODE 0 LOCK 1 LOCK 0', 'PWM Firmware Version2.0.0=Is last']);
  const versions = { chanPinGuJianVersion: '1.0.9', lastGuJianBanBen: 'V1.0.10' };
  expect(page.opened).toEqual([
    ['FirmwareUpgradeScreen', { ...versions, macAddress: mac, xiaZaiDiZhi: 'http://chip', chanPinXingHao: '1201' }],
  ]);
});

test('offers no upgrade if there is no latest version, and sends no further request if the model has no name', async () => {
  const { line } = await openSettings({}, undefined, [0, 109]);
  expect(['wifi', 'model', 'firmware'].map(line)).toEqual([
    'WiFi firmware version--',
    undefined,
    'PWM Firmware Version1.0.9',
  ]);
  expect(mocks.backEnd.requests.map(({ query }) => query['configKey'])).toEqual(['GUJIANBANBEN--']);
});

test('keeps the keypad open if the output time is out of range', async () => {
  const { page } = await openSettings({});
  page.editOutputTime();
  for (const typed of ['', '-', '0.', '-1', '60001']) {
    page.keypad.handleConfirm(typed);
    expect([takeOutcome(), page.keypad.state.request?.value]).toEqual(['只能在1到60000之间', '600']);
  }
  page.keypad.handleConfirm('60000');
  expect([takeOutcome(), page.keypad.state.request]).toEqual(['OUTTIME 60000', undefined]);
});

test.each([
  ['returnupdate', '{update:2}', ' Upgrade completed', 1, false],
  ['returnupdate', '{update:5}', 'upgrade fails, error code: 5', 0, false],
  ['returnisonline', '{isOnLine:true,version:"V1.0.9"}', undefined, 0, false],
  ['ClientProducerToServer', '{method:"iap",code:7,err:0}', undefined, 1, true],
  ['ClientProducerToServer', '{method:"iap",code:10,err:0}', undefined, 0, true],
  ['ClientProducerToServer', '{method:"iap",code:7,err:3}', 'upgrade fails, error code: 3', 0, true],
  ['ClientProducerToServer', '{method:"upload",param:2}', ' Upgrade completed', 0, true],
])('handles %s %s during an upgrade', async (topic, text, toast, queryCount, isOverlayVisible) => {
  const { wifi } = (await openSettings({})).page.upgrades;
  wifi.start(() => undefined, '');
  mocks.broker.deliver(topic + mac, text);
  const statusQuery = `PowerRefresh 1 {"method":"refresh", "MAC": "${mac}", "time":7}`;
  expect([takeToast(), takeBrokerCalls(mac), wifi.state.isShengJiVisable]).toEqual([
    toast,
    Array(queryCount).fill(statusQuery),
    isOverlayVisible,
  ]);
});
