/** A page of every kind of device stays open on a phone in a pocket, while something happens at the device. */
import { setTimeout as pause } from 'node:timers/promises';

import { expect, test } from 'vitest';

import type { DeskDevice } from '../../sandbox/types.mts';
import { type PhoneKind, phoneKinds } from '../../src/testing/putAway.ts';
import { soon } from '../desk.mts';
import { findTile, heldDevices, oneOfEachKind } from '../heldDevices.mts';
import { look } from '../look.mts';
import { openSleeper, type Sleeper } from '../sleeper.mts';

type Change = object | [topic: string, text: object];
const warm: [Change, RegExp] = [{ reading: 77, hold: true }, /7[67]\b/];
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
  SheBeiCaoZuoWenDu01Screen: warm,
  SheBeiCaoZuoWenDu02Screen: warm,
  SheBeiCaoZuoWenDu03Screen: warm,
  SheBeiCaoZuoWenDu04Screen: warm,
  SheBeiCaoZuoWenDuZDLK8Screen: [{ reading: 77 }, /7[67]\./],
  SheBeiCaoZuoWenDuZGSK8Screen: [{ reading: 77 }, /7[67]\./],
  SheBeiCaoZuoWenDuZiZhuScreen: warm,
  SheBeiCaoZuoWenShiDu01: [{ temperature: 77 }, /7[67]\./],
  SheBeiCaoZuoWenShiDu02: [{ temperature: 77 }, /7[67]\./],
  SheBeiCaoZuoYaoKong: [['APPWT', { method: 'wechat', param: 1 }], /Wechat\|Email:: true/],
  SheBeiCaoZuoYeWeiDingZhiScreen: [{ reading: 33, hold: true }, /(?<!:)33/],
};

const shares = [0, 1, 2];
const night = 8 * 3_600_000;

/** What the app itself has said since the log was cleared, but for what is new each time. */
const said = async (desk: Sleeper) =>
  (await desk.log())
    .filter(({ kind, client }) => kind === 'publish' && client?.startsWith('app'))
    .map(({ topic, text = '' }) => `${topic} ${text}`.replace(/\w\w(:\w\w){5}|("?(time|PORT)"?: ?)[\d.]+/g, '$2'));

/** `questions` are all that pages have put at their opening. */
async function walk(desk: Sleeper, device: DeskDevice, phone: PhoneKind, questions: Set<string>) {
  const { page } = desk;
  const { mac, record } = device;
  const [change, shows] = changes[record.controllerURL ?? '']!;
  const about = `${record.nickName} on an ${phone}`;
  const waits = page.getByTestId('busy').or(page.getByRole('progressbar'));
  const showsIt = (itHasHappened: boolean, ms?: number) =>
    soon(async () => {
      expect(await waits.count(), about).toBe(0);
      expect(shows.test((await page.evaluate(look)).join(' ')), about).toBe(itHasHappened);
    }, ms);
  const open = async () => {
    await (await findTile(desk, device)).click();
    await page.getByTestId('back').waitFor();
    await pause(2000);
    for (const question of await said(desk)) questions.add(question);
    await desk.clearLog();
  };
  const leave = async () => {
    await desk.back();
    await page.getByTestId('back').waitFor({ state: 'detached' });
  };

  await open();
  // A history may still be loading.
  await showsIt(false, 60_000);
  await desk.away(phone, night, () =>
    Array.isArray(change) ? desk.order(`${change[0]}${mac}`, JSON.stringify(change[1])) : desk.device(mac, change),
  );
  await showsIt(true);
  await pause(1000);
  const odd = (await said(desk)).filter(text => !questions.has(text));
  await leave();
  if (!odd.length) return;
  // On a busy machine a question of the opening may have come too late to be known.
  await open();
  await leave();
  expect(
    odd.filter(text => !questions.has(text)),
    about,
  ).toEqual([]);
}

test.concurrent.for(shares)(
  'in the morning each page shows its device as it is, and has told it nothing (share %i of the kinds)',
  { timeout: 600_000 },
  async share => {
    const desk = await openSleeper({ height: 2400 });
    const kinds = oneOfEachKind(await heldDevices(desk)).filter(({ record }) => changes[record.controllerURL ?? '']);
    expect(kinds).toHaveLength(Object.keys(changes).length);
    const questions = new Set<string>();
    for (const [n, device] of kinds.entries())
      if (n % shares.length === share) await walk(desk, device, phoneKinds[n % phoneKinds.length]!, questions);
    expect(desk.faults()).toEqual([]);
  },
);
