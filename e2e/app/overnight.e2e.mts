/** Browser tests of device screens when the app is in the background for a night, and the device's state changes. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { type PhoneKind, phoneKinds } from '../../src/testing/leaveApp.ts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { waitFor } from '../openApp.mts';
import {
  type AppWithBackgroundSimulation,
  openAppWithBackgroundSimulation,
} from '../openAppWithBackgroundSimulation.mts';
import { readTopScreen } from '../readTopScreen.mts';

/** A new state of the simulated device, or a command that is sent to it. */
type Change = object | [topic: string, text: object];
const readingChange: [Change, RegExp] = [{ reading: 77, hold: true }, /7[67]\b/];
/** By route: what happens to the device, and what its screen shows afterwards. */
const changes: Record<string, [Change, shows: RegExp]> = {
  SheBeiCaoZuo: [['ServerProducerToClient', { method: 'operate', switch: 'close' }], /Close: false/],
  SheBeiCaoZuoDianji: [['APPWT', { method: 'lock', param: 1 }], /Key Lock:: true/],
  SheBeiCaoZuoIndexDianReTanScreen: [{ state: { 2: 77 } }, /77/],
  SheBeiCaoZuoIndexDianYuan02Screen: [{ registers: { 9: 777 } }, /77.7ºC/],
  SheBeiCaoZuoIndexDianYuanScreen: [{ registers: { 9: 777 } }, /77.7ºC/],
  SheBeiCaoZuoIndexDuoLuScreen: [{ channel: { number: 1, reading: 77 } }, /7[67]\./],
  SheBeiCaoZuoIndexIndexDanLuPWMDScreen: [['APPWT', { method: 'DEVICE', param: 0 }], /ON: false/],
  SheBeiCaoZuoIndexIndexShuangLuPWMDScreen: [['APPWT', { method: 'DEVICE', param: 0 }], /ON: false/],
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: [{ registers: { 1: 777 } }, /0.777/],
  SheBeiCaoZuoIndexLengKuScreen: [{ reading: 77 }, /7[67]/],
  SheBeiCaoZuoIndexQunKongScreen: [{ slave: { address: 1, registers: { 9: 777 } } }, /77.70/],
  SheBeiCaoZuoIndexWeatherScreen: [['APPWT', { method: 'lightsw', param: 0 }], /Night light: false/],
  SheBeiCaoZuoKaiJiBangScreen: [['ServerProducerToClient', { method: 'boot', param: 1 }], /Power Boot:: true/],
  SheBeiCaoZuoLiXianKongZhiQi: [['ServerProducerToClient', { method: 'operate', switch: 'close' }], /Close: false/],
  SheBeiCaoZuoShouShiScreen: [['TimeSet', { method: 'BL', param: 8 }], /Backlight Level: 8/],
  // Until its bus address is corrected, this thermostat shows an error instead of the reading.
  SheBeiCaoZuoWenDu01Screen: [{ reading: 77, hold: true, bus: { address: 1 } }, /7[67]\b/],
  SheBeiCaoZuoWenDu02Screen: readingChange,
  SheBeiCaoZuoWenDu03Screen: readingChange,
  SheBeiCaoZuoWenDu04Screen: readingChange,
  SheBeiCaoZuoWenDuZDLK8Screen: [{ reading: 77 }, /7[67]\./],
  SheBeiCaoZuoWenDuZGSK8Screen: [{ reading: 77 }, /7[67]\./],
  SheBeiCaoZuoWenDuZiZhuScreen: readingChange,
  SheBeiCaoZuoWenShiDu01: [{ temperature: 77 }, /7[67]\./],
  SheBeiCaoZuoWenShiDu02: [{ temperature: 77 }, /7[67]\./],
  SheBeiCaoZuoYaoKong: [['APPWT', { method: 'wechat', param: 1 }], /Wechat\|Email:: true/],
  SheBeiCaoZuoYeWeiDingZhiScreen: [{ reading: 33, hold: true }, /(?<!:)33/],
};

/** The devices are divided among several concurrent tests. Each number stands for one of them. */
const shards = [0, 1, 2];
/** How long the app is in the background, in ms. */
const night = 8 * 3_600_000;

/**
 * Returns what the app has published since the last `clearLog`. MAC addresses, times and ports are removed, so that
 * equal messages can be recognized.
 */
const getSentMessages = async (app: AppWithBackgroundSimulation) =>
  (await app.getLog())
    .filter(({ kind, client }) => kind === 'publish' && client?.startsWith('app'))
    .map(({ topic, text = '' }) =>
      `${topic} ${text}`.replace(/\w\w(:\w\w){5}/g, '').replace(/("?(time|PORT)"?: ?)[\d.]+/g, '$1'),
    );

/**
 * `openingMessages` collects the messages that the app sends whenever it opens a screen. After the night, the app may
 * send these again, but no others.
 */
async function testDevice(
  app: AppWithBackgroundSimulation,
  device: SandboxDevice,
  phone: PhoneKind,
  openingMessages: Set<string>,
) {
  const { page } = app;
  const { mac, record } = device;
  const [change, changedText] = changes[record.controllerURL ?? '']!;
  const deviceAndPhone = `${record.nickName} on an ${phone}`;
  const loadingIndicators = page.getByTestId('busy').or(page.getByRole('progressbar'));
  const waitForScreen = (showsChange: boolean, ms?: number) =>
    waitFor(async () => {
      expect(await loadingIndicators.count(), deviceAndPhone).toBe(0);
      expect(changedText.test((await page.evaluate(readTopScreen)).join(' ')), deviceAndPhone).toBe(showsChange);
    }, ms);
  const openDevice = async () => {
    await (await findTile(app, device)).click();
    await page.getByTestId('back').waitFor();
    await pause(2000);
    for (const message of await getSentMessages(app)) openingMessages.add(message);
    await app.clearLog();
  };
  const leaveDevice = async () => {
    await app.goBack();
    await page.getByTestId('back').waitFor({ state: 'detached' });
  };

  await openDevice();
  // Loading the history of a device can take long.
  await waitForScreen(false, 60_000);
  await app.leaveAppFor(phone, night, () =>
    Array.isArray(change)
      ? app.publishAsOtherPhone(`${change[0]}${mac}`, JSON.stringify(change[1]))
      : app.changeDevice(mac, change),
  );
  await waitForScreen(true);
  await pause(1000);
  const unexpectedMessages = (await getSentMessages(app)).filter(text => !openingMessages.has(text));
  await leaveDevice();
  if (!unexpectedMessages.length) return;
  // On a busy machine, `openDevice` may have missed a message that the screen sent when it opened. So open it again.
  await openDevice();
  await leaveDevice();
  expect(
    unexpectedMessages.filter(text => !openingMessages.has(text)),
    deviceAndPhone,
  ).toEqual([]);
}

test.concurrent.for(shards)(
  'after a night in the background, a screen shows the new state of its device and has sent no commands (part %i of the kinds)',
  { timeout: 600_000 },
  async shard => {
    const app = await openAppWithBackgroundSimulation({ height: 2400 });
    const testedDevices = pickOnePerScreen(await getAccountDevices(app)).filter(
      ({ record }) => changes[record.controllerURL ?? ''],
    );
    expect(testedDevices).toHaveLength(Object.keys(changes).length);
    const openingMessages = new Set<string>();
    for (const [n, device] of testedDevices.entries())
      if (n % shards.length === shard)
        await testDevice(app, device, phoneKinds[n % phoneKinds.length]!, openingMessages);
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);
