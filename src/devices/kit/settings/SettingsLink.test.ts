import { describe, expect, test, vi } from 'vitest';

import { mqttInit } from '../../../shell/links/mqtt';
import { takeToast } from '../../../testing/mocks';
import {
  confirmAlert,
  findCommand,
  linkCalls,
  takeCalls,
  waitForAnswers,
  commandText,
  setUpThermostatSettingsTests,
} from '../../../testing/thermostatSettings';

const { mocks, open, deliver } = setUpThermostatSettingsTests();

describe('the overlay', () => {
  test.each([
    ['PROWT', '{"method":"other"}'],
    ['wifimodulereturn', '{}'],
    ['ClientProducerToServer', '{"method":"upload","param":2}'],
  ])('disappears after the report %s %s', async (word, text) => {
    const { screen, tap } = await open('thermostat');
    tap('led');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(true);
    deliver(word, text);
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
  });

  test("disappears ten seconds after the last command if the device doesn't reply", async () => {
    const { screen, tap } = await open('thermostat');
    const { busy } = screen.link;
    tap('led');
    vi.advanceTimersByTime(6000);
    busy.hide();
    tap('led');
    vi.advanceTimersByTime(9999);
    expect([busy.state.kaiGuanZheZhao, takeToast()]).toEqual([true, undefined]);
    vi.advanceTimersByTime(1);
    expect([busy.state.kaiGuanZheZhao, takeToast()]).toEqual([false, 'Operation timeout']);
  });
});

describe('while the broker is disconnected', () => {
  test('a page subscribes when the broker is connected, and sends its queries again after each reconnection', async () => {
    Object.assign(mocks.broker, { isConnected: false, isReachable: false });
    const { tap } = await open('thermostat');
    tap('led');
    await waitForAnswers();
    mocks.broker.isReachable = true;
    for (const _ of ['first', 'second']) {
      mocks.broker.isConnected = false;
      mqttInit();
      await waitForAnswers();
      expect(takeCalls()).toEqual([...linkCalls, findCommand]);
    }
  });

  test('a command is sent once after the reconnection, even if its page has closed', async () => {
    const { screen, tap } = await open('regulator');
    mocks.broker.isConnected = false;
    tap('zone', 'UTC+8');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
    await waitForAnswers();
    expect(takeCalls()).toEqual([commandText('utc', '27'), ...linkCalls, findCommand, commandText('setting', '"0"')]);

    mocks.broker.isConnected = false;
    tap('beep');
    screen.unmount();
    await waitForAnswers();
    expect(takeCalls()).toEqual([commandText('beep', '1')]);
  });

  test('an upgrade asks for confirmation again after the reconnection', async () => {
    const { screen, tap } = await open('thermostat');
    tap('wifi');
    mocks.broker.isConnected = false;
    confirmAlert();
    await waitForAnswers();
    expect([takeCalls(), screen.link.upgrades.wifi.state.isShengJiVisable]).toEqual([
      [...linkCalls, findCommand],
      false,
    ]);
    confirmAlert();
    expect(takeCalls()).toHaveLength(1);
  });
});
