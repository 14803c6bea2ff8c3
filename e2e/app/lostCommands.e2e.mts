/** Browser tests of commands that don't reach the device. The screens must roll back their optimistic updates. */
import { setTimeout as pause } from 'node:timers/promises';

import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import type { SandboxDevice } from '../../sandbox/types.mts';
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { type OpenedApp, waitFor } from '../openApp.mts';
import { openAppWithBadConnection } from '../openAppWithBadConnection.mts';
import { openAppWithInput, waitForTextIn, waitUntilEnabled } from '../openAppWithInput.mts';

const switchNamed = (name: string) => `role=switch[name="${name}"][include-hidden]`;
/** Switches a device off. Its opposite is called "ON". */
const offButton = 'role=radio[name="OFF"][include-hidden]';
/**
 * A switch on each device screen, and the method of its command. The busy overlay hides switches from screen readers,
 * but `include-hidden` finds them anyway.
 */
const switches: Record<string, [selector: string, method: string]> = {
  SheBeiCaoZuo: ['data-testid=relay', 'operate'],
  SheBeiCaoZuoKaiJiBangScreen: [switchNamed('Power Boot:'), 'boot'],
  SheBeiCaoZuoLiXianKongZhiQi: ['data-testid=relay', 'operate'],
  SheBeiCaoZuoYaoKong: [switchNamed('Wechat|Email:'), 'wechat'],
  SheBeiCaoZuoWenDu01Screen: [switchNamed('Buzzer'), 'beep'],
  SheBeiCaoZuoWenDu02Screen: [switchNamed('Buzzer'), 'beep'],
  SheBeiCaoZuoWenDu03Screen: [switchNamed('Buzzer'), 'beep'],
  SheBeiCaoZuoWenDu04Screen: ['data-testid=relay', 'relay'],
  SheBeiCaoZuoWenDuZiZhuScreen: [switchNamed('第二段'), 'WListEnable'],
  SheBeiCaoZuoYeWeiDingZhiScreen: [switchNamed('Buzzer'), 'beep'],
  SheBeiCaoZuoWenDuZDLK8Screen: [offButton, 'e_stop'],
  SheBeiCaoZuoWenDuZGSK8Screen: [offButton, 'e_stop'],
  SheBeiCaoZuoIndexDuoLuScreen: [offButton, 'e_stop'],
  SheBeiCaoZuoIndexLengKuScreen: [offButton, 'poweron'],
  SheBeiCaoZuoWenShiDu01: ['role=radio[name="℉"][include-hidden]', 'setTempUnit'],
  SheBeiCaoZuoWenShiDu02: [switchNamed('Stop'), 'stop'],
  SheBeiCaoZuoIndexDianReTanScreen: [switchNamed('lock'), 'lock'],
  SheBeiCaoZuoIndexDianYuanScreen: ['data-testid=buzzer', 'BUZZER'],
  SheBeiCaoZuoIndexDianYuan02Screen: ['data-testid=buzzer', 'BUZZER'],
  SheBeiCaoZuoIndexQunKongScreen: [switchNamed('Output Slave 001'), 'listsw'],
  SheBeiCaoZuoIndexJiaoLiuDianYuanScreen: ['data-testid=beep', 'beep'],
  SheBeiCaoZuoIndexIndexShuangLuPWMDScreen: ['data-testid=stop', 'ONOFF'],
  SheBeiCaoZuoIndexIndexDanLuPWMDScreen: ['data-testid=start', 'ONOFF'],
  SheBeiCaoZuoDianji: [switchNamed('Key Lock:'), 'lock'],
  SheBeiCaoZuoShouShiScreen: ['role=radio[name="12h"][include-hidden]', 'Format'],
  SheBeiCaoZuoIndexWeatherScreen: [switchNamed('Night light'), 'lightsw'],
};

const timeClockRoute = 'SheBeiCaoZuoShouShiScreen';

/** Returns one device of each kind, without the fan, whose screen doesn't communicate with a device. */
async function findTestedDevices(app: OpenedApp) {
  const devices = await getAccountDevices(app);
  // This thermostat refuses all commands, because its bus settings are wrong.
  const workingDevices = devices.filter(({ record }) => record.nickName !== 'Garage frost guard');
  const testedDevices = pickOnePerScreen(workingDevices).filter(
    ({ record }) => record.controllerURL !== 'SheBeiCaoZuoSiLuFengShanScreen',
  );
  const unknownRoutes = testedDevices.map(({ record }) => record.controllerURL!).filter(route => !switches[route]);
  expect(unknownRoutes, 'device screens without an entry in `switches`').toEqual([]);
  return testedDevices;
}

async function openSwitch(app: OpenedApp, device: SandboxDevice) {
  const [selector, method] = switches[device.record.controllerURL!]!;
  await (await findTile(app, device)).dispatchEvent('click');
  const control = app.page.locator(selector).last();
  const getChecked = () => control.getAttribute('aria-checked');
  // Until the device has reported its status, a switch is disabled, or neither on nor off.
  await waitFor(async () => expect(await getChecked(), device.record.nickName).not.toBeNull());
  await waitUntilEnabled(control);
  return { method, tap: () => control.dispatchEvent('click'), getChecked };
}

// How long the test may take, in ms. It opens all kinds of screens, which takes long on a busy machine.
const timeout = 900_000;
test(
  'if a device misses the command of a switch, the app says so once, and shows the old state again',
  { timeout },
  async () => {
    const firstPhone = await openAppWithInput();
    const devices = await findTestedDevices(firstPhone);
    const testDevices = async (app: OpenedApp) => {
      for (let device = devices.pop(); device; device = devices.pop()) {
        const { mac, record } = device;
        const { method, tap, getChecked } = await openSwitch(app, device);
        const wasOn = await getChecked();
        const toastCount = app.shownMessages.toast.length;
        const getToasts = () => app.shownMessages.toast.slice(toastCount);
        await app.loseNextCommands(mac, [method]);
        await tap();
        // Until the timeout, the screen shows what the user has chosen. Only time clocks wait for the report.
        const shownState = record.controllerURL === timeClockRoute ? wasOn : String(wasOn !== 'true');
        await waitFor(async () => expect(await getChecked(), record.nickName).toBe(shownState), 2000);
        await waitFor(() => expect(getToasts(), record.nickName).toEqual(['Operation timeout']));
        await waitFor(async () => expect(await getChecked(), record.nickName).toBe(wasOn));

        await pause(500);
        for (let n = 0; n < 3; n++) {
          await tap();
          await pause(300);
        }
        // After three seconds without a confirmation, the old state would return.
        await pause(3800);
        expect([await getChecked(), getToasts()], record.nickName).toEqual([
          String(wasOn !== 'true'),
          ['Operation timeout'],
        ]);
        await app.closeAllScreens();
      }
    };
    const otherPhones = await Promise.all(Array.from({ length: 4 }, () => openAppWithInput({ sandboxOf: firstPhone })));
    await Promise.all([firstPhone, ...otherPhones].map(testDevices));
  },
);

/** A supply, a thermostat and a relay. */
const slowDevices = /^(60V 老化电源|客厅地暖|Living room lamp)$/;

test('on a slow connection, the app does not say that a device has missed a command', async () => {
  const firstPhone = await openAppWithBadConnection();
  const devices = (await getAccountDevices(firstPhone)).filter(({ record }) => slowDevices.test(record.nickName));
  await Promise.all(
    devices.map(async (device, n) => {
      const app = n ? await openAppWithBadConnection({ sandboxOf: firstPhone }) : firstPhone;
      await findTile(app, device);
      app.connection.messageDelay = 2000;
      const { tap, getChecked } = await openSwitch(app, device);
      const wasOn = await getChecked();
      await tap();
      await pause(9000);
      expect([await getChecked(), app.shownMessages.toast], device.record.nickName).toEqual([
        String(wasOn !== 'true'),
        [],
      ]);
    }),
  );
});

type AppWithInput = Awaited<ReturnType<typeof openAppWithInput>>;

/**
 * Switches without a busy overlay. `findSwitch` returns the switch. Before that, it opens the page or dialog with the
 * switch, starting at the device's screen.
 */
const switchesWithoutOverlay: [device: string, method: string, findSwitch: (app: AppWithInput) => Promise<Locator>][] =
  [
    [
      '循环老化台',
      'wListScan',
      async ({ page }) => {
        await page.getByTestId('supply').getByTestId('ai').click();
        await page.getByRole('button', { name: /^AI Control/ }).click();
        return page.getByTestId('program').first().getByRole('switch');
      },
    ],
    [
      '换气扇',
      'wTimeCircle',
      async ({ page }) => {
        await page.getByRole('button', { name: /^Cycle/ }).click();
        return page.getByTestId('program').first().getByRole('switch');
      },
    ],
    [
      'Propagator',
      'insh_sw',
      async ({ page }) => {
        await page.getByText('Latch', { exact: true }).click();
        return page.getByRole('dialog').getByRole('switch');
      },
    ],
    [
      'Growing racks',
      'pro_type',
      async ({ page }) => {
        await page.getByTestId('channel-1').waitFor();
        await page.getByTestId('header-button').last().click();
        await page.getByText('Channel setup').click();
        // The first radio buttons are the channel's types. Those for its sensors come later.
        return page.getByTestId('setup-1').getByRole('radio', { checked: false }).first();
      },
    ],
  ];

test('a switch without a busy overlay also returns to its old state if the device misses the command', async () => {
  const firstPhone = await openAppWithInput();
  const devices = await getAccountDevices(firstPhone);
  await Promise.all(
    switchesWithoutOverlay.map(async ([name, method, findSwitch]) => {
      const app = await openAppWithInput({ sandboxOf: firstPhone });
      const device = devices.find(({ record }) => record.nickName === name)!;
      await (await findTile(app, device)).click();
      const switchElement = await (await findSwitch(app)).elementHandle();
      const getChecked = () => switchElement!.getAttribute('aria-checked');
      const before = await getChecked();
      await app.loseNextCommands(device.mac, [method]);
      await switchElement!.click();
      await waitFor(async () => expect(await getChecked()).not.toBe(before));
      await waitFor(async () => expect(await getChecked()).toBe(before));
    }),
  );
});

test('if a supply misses a changed data group, the app reports the failure and shows the stored values again', async () => {
  const app = await openAppWithInput();
  const { page, tap } = app;
  const device = (await getAccountDevices(app)).find(({ record }) => record.nickName === '电镀电源')!;
  await (await findTile(app, device)).click();
  await tap('Modify DGP');
  const form = page.getByTestId('data-group');
  const volts = form.getByTestId('V-SET');
  await waitForTextIn(volts, /^\d/);
  const storedVolts = (await volts.textContent())!;
  await app.loseNextCommands(device.mac, ['PowerGDWrite']);
  await volts.click();
  await app.enterOnKeypad('7.5');
  await form.getByTestId('submit').click();
  await app.waitForToast('Operation failed');
  await waitFor(async () => expect(await volts.textContent()).toBe(storedVolts));
});
