import { describe, expect, test, vi } from 'vitest';

import { mqttInit } from '../../../shell/links/mqtt';
import { toasted } from '../../../testing/desk';
import {
  confirm,
  find,
  linking,
  sent,
  settle,
  told,
  testThermostatSettings,
} from '../../../testing/thermostatSettings';

const { desk, open, say } = testThermostatSettings();

describe('the cover', () => {
  test.each([
    ['PROWT', '{"method":"other"}'],
    ['wifimodulereturn', '{}'],
    ['ClientProducerToServer', '{"method":"upload","param":2}'],
  ])('falls with %s %s', async (word, text) => {
    const { screen, tap } = await open('thermostat');
    tap('led');
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(true);
    say(word, text);
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(false);
  });

  test('falls ten seconds after the last setting that stays unanswered', async () => {
    const { screen, tap } = await open('thermostat');
    const { busy } = screen.line;
    tap('led');
    vi.advanceTimersByTime(6000);
    busy.answered();
    tap('led');
    vi.advanceTimersByTime(9999);
    expect([busy.state.kaiGuanZheZhao, toasted()]).toEqual([true, undefined]);
    vi.advanceTimersByTime(1);
    expect([busy.state.kaiGuanZheZhao, toasted()]).toEqual([false, 'Operation timeout']);
  });
});

describe('while the broker is away', () => {
  test('a page links when it is back, and asks again after each outage', async () => {
    Object.assign(desk.broker, { up: false, reachable: false });
    const { tap } = await open('thermostat');
    tap('led');
    await settle();
    desk.broker.reachable = true;
    for (const _ of ['first', 'second']) {
      desk.broker.up = false;
      mqttInit();
      await settle();
      expect(sent()).toEqual([...linking, find]);
    }
  });

  test('a setting goes out once, also from a page that has closed', async () => {
    const { screen, tap } = await open('regulator');
    desk.broker.up = false;
    tap('zone', 'UTC+8');
    expect(screen.line.busy.state.kaiGuanZheZhao).toBe(false);
    await settle();
    expect(sent()).toEqual([told('utc', '27'), ...linking, find, told('setting', '"0"')]);

    desk.broker.up = false;
    tap('beep');
    screen.end();
    await settle();
    expect(sent()).toEqual([told('beep', '1')]);
  });

  test('an upgrade asks its question again', async () => {
    const { screen, tap } = await open('thermostat');
    tap('wifi');
    desk.broker.up = false;
    confirm();
    await settle();
    expect([sent(), screen.line.upgrades.wifi.state.isShengJiVisable]).toEqual([[...linking, find], false]);
    confirm();
    expect(sent()).toHaveLength(1);
  });
});
