/**
 * Browser tests of messages that say the wrong thing about a device's online state. Device screens and tiles must find
 * out the truth.
 */
import { setTimeout as pause } from 'node:timers/promises';

import { connectAsync, type MqttClient } from 'mqtt';
import { expect, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { type OpenedApp, waitFor } from '../openApp.mts';
import { openAppWithInput } from '../openAppWithInput.mts';
import { readTopScreen } from '../readTopScreen.mts';

/** The fan's screen, which doesn't communicate with a device. */
const routeWithoutDevice = 'SheBeiCaoZuoSiLuFengShanScreen';
const onlineTopics = (mac: string) => [`returnisonline${mac}`, `${mac}/returnisonline`];

/**
 * Lets `prepare` change what the broker and the devices do, and only then opens the app on four phones. Together, they
 * test one device of each kind.
 */
async function testAllKinds(
  prepare: (app: OpenedApp, broker: MqttClient, devices: SandboxDevice[]) => Promise<unknown>,
  testDevice: (app: OpenedApp, device: SandboxDevice) => Promise<void>,
) {
  const signedOutPhone = await openAppWithInput({ account: null });
  const devices = pickOnePerScreen(await getAccountDevices(signedOutPhone)).filter(
    ({ record }) => record.controllerURL !== routeWithoutDevice,
  );
  const broker = await connectAsync(`${signedOutPhone.url.replace('http', 'ws')}/mqtt`);
  // With Bluetooth or the LAN, the online state at the broker wouldn't matter.
  await signedOutPhone.changePhone({ scan: [], lan: { devices: [] } });
  await prepare(signedOutPhone, broker, devices);
  const phones = await Promise.all(Array.from({ length: 4 }, () => openAppWithInput({ sandboxOf: signedOutPhone })));
  const remainingDevices = [...devices];
  await Promise.all(
    phones.map(async app => {
      for (let device = remainingDevices.pop(); device; device = remainingDevices.pop()) {
        await (await findTile(app, device)).dispatchEvent('click');
        await testDevice(app, device);
        await app.closeAllScreens();
      }
    }),
  );
  await broker.endAsync();
}

/** Returns whether the tile and the open screen of a device say that it is online. */
async function findShownState(app: OpenedApp, { mac }: SandboxDevice) {
  const tile = app.page.getByTestId(`tile-${mac}`).locator('[role=button]').first();
  const tileLabel = await tile.getAttribute('aria-label');
  const texts = await app.page.evaluate(readTopScreen);
  const saysOffline = texts.some(text => /device is offline|not available/.test(text));
  // Screens that wait for the device are nearly empty.
  const hasContent = texts.length > 8;
  return { tile: !tileLabel?.includes('Offline'), screen: saysOffline ? false : hasContent || 'loading' };
}

test.concurrent.each([true, false])(
  'if the broker has stored the opposite, all tiles and screens find out whether their device is online (%s)',
  async isOnline => {
    await testAllKinds(
      async (app, broker, devices) => {
        for (const { mac } of devices) {
          await app.changeDevice(mac, { online: isOnline });
          const report = JSON.stringify({ MAC: mac, isOnLine: !isOnline, version: 'V1.3.3' });
          for (const topic of onlineTopics(mac)) await broker.publishAsync(topic, report, { qos: 1, retain: true });
        }
      },
      (app, device) =>
        waitFor(async () =>
          expect(await findShownState(app, device), device.record.nickName).toEqual({
            tile: isOnline,
            screen: isOnline,
          }),
        ),
    );
  },
);

test.concurrent('if the back end says that an online device is offline, screens neither believe it nor query endlessly', async () => {
  await testAllKinds(
    async (_, broker) => {
      broker.on('message', topic => {
        if (!topic.includes('findisonline')) return;
        const mac = topic.replace(/\/?findisonline/, '');
        const answer = () =>
          broker.publish(topic.replace('find', 'return'), JSON.stringify({ MAC: mac, isOnLine: false }), { qos: 1 });
        // The device answers in between.
        answer();
        setTimeout(answer, 300);
      });
      await broker.subscribeAsync('#');
    },
    async (app, device) => {
      const expectOnline = () =>
        waitFor(async () =>
          expect(await findShownState(app, device), device.record.nickName).toEqual({ tile: true, screen: true }),
        );
      await expectOnline();
      // The first queries, and those that repeat them once because the device seems to be back.
      await pause(2000);
      const startTime = Date.now();
      await pause(5000);
      const countByPhone = new Map<string, number>();
      for (const { kind, topic, client = '', at } of await app.getLog())
        if (kind === 'publish' && topic?.includes(device.mac) && client.startsWith('app') && at > startTime)
          countByPhone.set(client, (countByPhone.get(client) ?? 0) + 1);
      // Endless queries would be hundreds of messages.
      expect(Math.max(0, ...countByPhone.values()), device.record.nickName).toBeLessThan(30);
      await expectOnline();
    },
  );
});

test.concurrent('if a back end still says "online" four seconds after a device has lost its power, its screen and tile say "offline" in the end', async () => {
  let broker: MqttClient;
  const failureTimes = new Map<string, number>();
  const report = (topic: string, mac: string, isOnLine: boolean) =>
    broker.publish(topic, JSON.stringify({ MAC: mac, isOnLine }), { qos: 1 });
  await testAllKinds(
    async (_, client) => {
      broker = client;
      client.on('message', topic => {
        if (!topic.includes('findisonline')) return;
        const mac = topic.replace(/\/?findisonline/, '');
        const failureTime = failureTimes.get(mac);
        if (failureTime) report(topic.replace('find', 'return'), mac, Date.now() - failureTime < 4000);
      });
      await client.subscribeAsync('#');
    },
    async (app, device) => {
      const { mac, record } = device;
      const expectState = (isOnline: boolean) =>
        waitFor(async () =>
          expect(await findShownState(app, device), record.nickName).toEqual({ tile: isOnline, screen: isOnline }),
        );
      await expectState(true);
      // The sandbox knows at once that a device is offline. So this one only stops sending, and this test reports its
      // failure.
      await app.changeDevice(mac, { silent: true });
      failureTimes.set(mac, Date.now());
      for (const topic of onlineTopics(mac)) report(topic, mac, false);
      await expectState(false);
    },
  );
});
