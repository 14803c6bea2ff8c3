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

describe('the cover', () => {
  test.each([
    ['PROWT', '{"method":"other"}'],
    ['wifimodulereturn', '{}'],
    ['ClientProducerToServer', '{"method":"upload","param":2}'],
  ])('falls with %s %s', async (word, text) => {
    const { screen, tap } = await open('thermostat');
    tap('led');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(true);
    deliver(word, text);
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
  });

  test('falls ten seconds after the last setting that stays unanswered', async () => {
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

describe('while the broker is away', () => {
  test('a page links when it is back, and asks again after each outage', async () => {
    Object.assign(mocks.broker, { isUp: false, isReachable: false });
    const { tap } = await open('thermostat');
    tap('led');
    await waitForAnswers();
    mocks.broker.isReachable = true;
    for (const _ of ['first', 'second']) {
      mocks.broker.isUp = false;
      mqttInit();
      await waitForAnswers();
      expect(takeCalls()).toEqual([...linkCalls, findCommand]);
    }
  });

  test('a setting goes out once, also from a page that has closed', async () => {
    const { screen, tap } = await open('regulator');
    mocks.broker.isUp = false;
    tap('zone', 'UTC+8');
    expect(screen.link.busy.state.kaiGuanZheZhao).toBe(false);
    await waitForAnswers();
    expect(takeCalls()).toEqual([commandText('utc', '27'), ...linkCalls, findCommand, commandText('setting', '"0"')]);

    mocks.broker.isUp = false;
    tap('beep');
    screen.unmount();
    await waitForAnswers();
    expect(takeCalls()).toEqual([commandText('beep', '1')]);
  });

  test('an upgrade asks its question again', async () => {
    const { screen, tap } = await open('thermostat');
    tap('wifi');
    mocks.broker.isUp = false;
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
