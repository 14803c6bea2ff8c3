/** Browser tests of commands that don't reach the device. The screens must roll back their optimistic updates. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { findTile, heldDevices } from '../heldDevices.mts';
import { isEnabled, isOn, openPerson, reads } from '../person.mts';

/** Switches and radio buttons that show the new value before the device confirms it. Each is on another screen. */
const optimisticSwitches: [route: string, role: 'switch' | 'radio', control: string, method: string][] = [
  ['SheBeiCaoZuoDianji', 'switch', 'Key Lock:', 'lock'],
  ['SheBeiCaoZuoKaiJiBangScreen', 'switch', 'Power Boot:', 'boot'],
  ['SheBeiCaoZuoYaoKong', 'switch', 'Wechat|Email:', 'wechat'],
  ['SheBeiCaoZuoIndexWeatherScreen', 'switch', 'Night light', 'lightsw'],
  ['SheBeiCaoZuoWenShiDu01', 'radio', '℉', 'setTempUnit'],
];

test('a switch returns to its old state if the device misses the command', async () => {
  const firstPhone = await openPerson();
  const devices = await heldDevices(firstPhone);
  await Promise.all(
    optimisticSwitches.map(async ([route, role, name, method]) => {
      const desk = await openPerson({ beside: firstPhone });
      const device = devices.find(({ record }) => record.controllerURL === route)!;
      await (await findTile(desk, device)).click();
      // The busy overlay hides the switch from screen readers, and so from `getByRole`, but it is still visible.
      const control = desk.page.getByRole(role, { name, exact: true, includeHidden: true });
      // The switch is disabled until the device has reported its status.
      await isEnabled(control);
      const wasChecked = (await control.getAttribute('aria-checked')) === 'true';
      await desk.misses(device.mac, [method]);
      await control.click();
      await isOn(control, !wasChecked);
      // This may take longer than ten seconds, because the busy overlay waits that long for a reply.
      await soon(async () => expect(await control.getAttribute('aria-checked')).toBe(String(wasChecked)));
      // The screen must still be open.
      await soon(async () => expect(await control.isVisible()).toBe(true));
    }),
  );
});

type Person = Awaited<ReturnType<typeof openPerson>>;

/**
 * Switches without a busy overlay. `findSwitch` returns the switch. Before that, it opens the page or dialog with the
 * switch, starting at the device's screen.
 */
const switchesWithoutOverlay: [device: string, method: string, findSwitch: (person: Person) => Promise<Locator>][] = [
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
  const firstPhone = await openPerson();
  const devices = await heldDevices(firstPhone);
  await Promise.all(
    switchesWithoutOverlay.map(async ([name, method, findSwitch]) => {
      const desk = await openPerson({ beside: firstPhone });
      const device = devices.find(({ record }) => record.nickName === name)!;
      await (await findTile(desk, device)).click();
      const switchElement = await (await findSwitch(desk)).elementHandle();
      const getChecked = () => switchElement!.getAttribute('aria-checked');
      const before = await getChecked();
      await desk.misses(device.mac, [method]);
      await switchElement!.click();
      await soon(async () => expect(await getChecked()).not.toBe(before));
      await soon(async () => expect(await getChecked()).toBe(before));
    }),
  );
});

test('if a supply misses a changed data group, the app reports the failure and shows the stored values again', async () => {
  const desk = await openPerson();
  const { page, tap } = desk;
  const device = (await heldDevices(desk)).find(({ record }) => record.nickName === '电镀电源')!;
  await (await findTile(desk, device)).click();
  await tap('Modify DGP');
  const form = page.getByTestId('data-group');
  const volts = form.getByTestId('V-SET');
  await reads(volts, /^\d/);
  const storedVolts = (await volts.textContent())!;
  await desk.misses(device.mac, ['PowerGDWrite']);
  await volts.click();
  await desk.keyIn('7.5');
  await form.getByTestId('submit').click();
  await desk.toast('Operation failed');
  await soon(async () => expect(await volts.textContent()).toBe(storedVolts));
});
