import { expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { alerts, answerAlert } from '../../../shell/alerts';
import { BleModuleYinXiang } from '../../../shell/links/ble';
import { alerted, pass } from '../../../testing/adding';
import { openScreen } from '../../../testing/desk';
import { testSpeakers } from '../../../testing/speakers';
import { commands } from '../frames/outgoing';
import { TestConsole } from './TestConsole';

function atConsole() {
  const desk = testSpeakers(BleModuleYinXiang);
  desk.radio.notifies = '0000a7f2-0000-1000-8000-00805f9b34fb';
  return { ...desk, screen: openScreen(TestConsole, {}) };
}

test('an empty scan gives its hint until that is answered; named devices stay listed', async () => {
  const { radio, screen } = atConsole();
  radio.switchTo('PoweredOn');
  await pass(10_000);
  expect(alerted()).toEqual([expect.stringContaining('Please confirm')]);
  answerAlert(alerts[0]!.buttons[0]);
  for (const names of [[''], ['A', 'A'], ['B', 'A']]) {
    screen.scan();
    await pass();
    for (const name of names) radio.see(`id ${name}`, name);
    await pass(10_000);
  }
  expect([screen.state.data.map(({ name }) => name), alerted()]).toEqual([['A', 'B'], []]);
});

test('a refused location and a scan that fails each say so, and no scan is left', async () => {
  const { radio } = testSpeakers(BleModuleYinXiang);
  vi.mocked(permissions.ask).mockResolvedValue(['denied']);
  radio.works.scan = false;
  const screen = openScreen(TestConsole, {});
  await pass();
  screen.scan();
  await pass(20_000);
  expect(alerted()).toEqual([
    expect.stringContaining('location permission,'),
    expect.stringContaining('Please confirm'),
  ]);
  expect(screen.state.scaning).toBe(false);
});

test('the Wi-Fi test sends the network once for each connection, and 0 is success', async () => {
  const { radio, screen, sent, logged, leftovers } = atConsole();
  screen.state.wifiName = 'Home';
  screen.saveWIFI();
  screen.state.wifiPassword = 'se"cret';
  screen.saveWIFI();
  for (const isOnLine of [0, 1]) {
    void screen.connect('M');
    await pass(400);
    const time = Date.now();
    for (const text of [
      '{method:"prdt"}',
      '{method:"prdt"}',
      '{password:"se"cret',
      `{method:"wificfg",isOnLine:${isOnLine}}`,
    ])
      radio.say('M', text);
    // The tests' clock stands in Berlin's winter.
    expect(sent()).toEqual([
      `{"method":"prdt","type":"get","time":${time}}`,
      '{"method":"wificfg","param":{"ssid":"Home","password":"se\\"cret","utc":15,"city":"北京,BJ"},"time":1}',
    ]);
    if (!isOnLine) radio.lose('M');
    expect(screen.state.isConnected).toBe(Boolean(isOnLine));
  }
  expect([alerted(), screen.state.isWIFIVisable]).toEqual([['Cannot be empty', '配网成功', '配网失败'], false]);
  expect(logged()).not.toContain('cret');
  alerts.clear();
  screen.end();
  await pass();
  expect(leftovers()).toEqual([]);
});

test('the panel writes its frames at once and reads them back; a failed read returns to the list', async () => {
  const { radio, screen, sent } = atConsole();
  void screen.connect('M');
  await pass(100);
  radio.readable = '7E 0B 00 00 03 01 0C 0F 09 00 00';
  screen.panel.command(commands.laiYuanSD);
  await pass(10);
  expect([sent(), screen.panel.state.boFangMoShi]).toEqual([['7E 05 03 00 86'], '03']);
  radio.works.read = false;
  screen.panel.command(commands.laiYuanAUX);
  await pass(10);
  expect([screen.state.isConnected, radio.links.size, alerts.length]).toEqual([false, 0, 1]);
});
