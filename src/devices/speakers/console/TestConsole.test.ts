/*
 * Drives the console through a simulated radio and a controlled clock, and checks its state, the
 * alerts and the texts sent to the module. Two tests cover the search with its hints and
 * permissions, and two cover a connection, from the first query to the replies and the disconnect.
 * Alerts and sent texts collect between checks, so the order of steps within a test matters.
 */
import { expect, test, vi } from 'vitest';

import { permissions } from '../../../platform/permissions';
import { alerts, answerAlert } from '../../../shell/alerts';
import { BleModuleYinXiang } from '../../../shell/links/BleModule';
import { alertMessages } from '../../../testing/provisioning';
import { openScreen } from '../../../testing/mocks';
import { setUpSpeakerTest } from '../../../testing/setUpSpeakerTest';
import { advanceTime, flushPromises } from '../../../testing/time';
import { commands } from '../frames/outgoing';
import { TestConsole } from './TestConsole';

/**
 * The console listens on its own characteristic, so the simulated radio has to notify on the same
 * one. Otherwise the notifications in the Wi-Fi test wouldn't arrive.
 */
function openConsole() {
  const setup = setUpSpeakerTest(BleModuleYinXiang);
  setup.radio.notifyUuid = '0000a7f2-0000-1000-8000-00805f9b34fb';
  return { ...setup, screen: openScreen(TestConsole, {}) };
}

// Turning the radio on starts the first search, and it ends after 10 seconds with the hint.
// Answering it turns the hint off for later searches.
test('shows a hint after searches without results until it is answered, and keeps found devices listed', async () => {
  const { radio, screen } = openConsole();
  radio.setState('PoweredOn');
  await advanceTime(10_000);
  expect(alertMessages()).toEqual([expect.stringContaining('Please confirm')]);
  answerAlert(alerts[0]!.buttons[0]);
  // The first round finds a device without a name, which isn't listed, and still shows no second
  // hint. The second finds the same id twice, and the third finds a new device before a known one.
  // The list therefore ends as A, B.
  for (const names of [[''], ['A', 'A'], ['B', 'A']]) {
    screen.scan();
    await flushPromises();
    for (const name of names) radio.advertise(`id ${name}`, name);
    await advanceTime(10_000);
  }
  expect([screen.state.data.map(({ name }) => name), alertMessages()]).toEqual([['A', 'B'], []]);
});

// Doesn't use `openConsole`, because the refusal and the failing search must be set up before the
// screen opens and asks for the permission.
test('shows alerts if the location permission is refused and if the search fails, and ends the search', async () => {
  const { radio } = setUpSpeakerTest(BleModuleYinXiang);
  vi.mocked(permissions.request).mockResolvedValue(['denied']);
  radio.works.scan = false;
  const screen = openScreen(TestConsole, {});
  await flushPromises();
  screen.scan();
  // Longer than the 10 seconds of a search, so a timer that survived the failure would add a
  // second hint.
  await advanceTime(20_000);
  expect(alertMessages()).toEqual([
    expect.stringContaining('location permission,'),
    expect.stringContaining('Please confirm'),
  ]);
  expect(screen.state.scaning).toBe(false);
});

// The first `saveWIFI` has no password yet, which causes the first alert. The quote in the
// password checks the escaping in the message.
test('the Wi-Fi test sends the network once per connection, and treats the code 0 as success', async () => {
  const { radio, screen, takeSentTexts, loggedText, findLeftovers } = openConsole();
  screen.state.wifiName = 'Home';
  screen.saveWIFI();
  screen.state.wifiPassword = 'se"cret';
  screen.saveWIFI();
  // Each connection must send the network again, but just once although the product reply arrives
  // twice. The third text is broken JSON with the password in it, which must not reach the log.
  for (const isOnLine of [0, 1]) {
    void screen.connect('M');
    // The product query goes out 300 ms after the connection, so 400 ms is enough.
    await advanceTime(400);
    const time = Date.now();
    for (const text of [
      '{method:"prdt"}',
      '{method:"prdt"}',
      '{password:"se"cret',
      `{method:"wificfg",isOnLine:${isOnLine}}`,
    ])
      radio.sendNotification('M', text);
    // The tests run in the time zone of Berlin, on a date in winter.
    expect(takeSentTexts()).toEqual([
      `{"method":"prdt","type":"get","time":${time}}`,
      '{"method":"wificfg","param":{"ssid":"Home","password":"se\\"cret","utc":15,"city":"北京,BJ"},"time":1}',
    ]);
    // The first pass loses its link, so the second one has to connect anew. The second stays
    // connected until the screen is unmounted.
    if (!isOnLine) radio.disconnect('M');
    expect(screen.state.isConnected).toBe(Boolean(isOnLine));
  }
  expect([alertMessages(), screen.state.isWIFIVisable]).toEqual([['Cannot be empty', '配网成功', '配网失败'], false]);
  expect(loggedText()).not.toContain('cret');
  alerts.clear();
  screen.unmount();
  await flushPromises();
  expect(findLeftovers()).toEqual([]);
});

// The check after 100 ms plus 10 ms comes before the product query at 300 ms, so the command is
// the sole text sent.
test('sends commands without a delay and reads the replies, and shows the list again after a failed read', async () => {
  const { radio, screen, takeSentTexts } = openConsole();
  void screen.connect('M');
  await advanceTime(100);
  radio.readResult = '7E 0B 00 00 03 01 0C 0F 09 00 00';
  screen.panel.sendCommand(commands.laiYuanSD);
  await advanceTime(10);
  expect([takeSentTexts(), screen.panel.state.boFangMoShi]).toEqual([['7E 05 03 00 86'], '03']);
  // The next command is followed by a read that fails, which makes the console disconnect.
  radio.works.read = false;
  screen.panel.sendCommand(commands.laiYuanAUX);
  await advanceTime(10);
  expect([screen.state.isConnected, radio.links.size, alerts.length]).toEqual([false, 0, 1]);
});
