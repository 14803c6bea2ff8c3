/** Commands that the broker takes and the device does not hear: what a page has shown for them must not stay. */
import { expect, test } from 'vitest';

import { findTile, heldDevices } from '../heldDevices.mts';
import { isOn, openPerson } from '../person.mts';

/** A switch of each page that shows early what was chosen. */
const kinds: [route: string, role: 'switch' | 'radio', control: string, method: string][] = [
  ['SheBeiCaoZuoDianji', 'switch', 'Key Lock:', 'lock'],
  ['SheBeiCaoZuoKaiJiBangScreen', 'switch', 'Power Boot:', 'boot'],
  ['SheBeiCaoZuoYaoKong', 'switch', 'Wechat|Email:', 'wechat'],
  ['SheBeiCaoZuoIndexWeatherScreen', 'switch', 'Night light', 'lightsw'],
  ['SheBeiCaoZuoWenShiDu01', 'radio', '℉', 'setTempUnit'],
];

test('a command that its device has missed goes back on the page', { timeout: 180_000 }, async () => {
  const first = await openPerson();
  const devices = await heldDevices(first);
  await Promise.all(
    kinds.map(async ([route, role, name, method]) => {
      const desk = await openPerson({ beside: first });
      const device = devices.find(({ record }) => record.controllerURL === route)!;
      await (await findTile(desk, device)).click();
      // While the cover is up, nothing below it can be reached; the eye still sees it.
      const control = desk.page.getByRole(role, { name, exact: true, includeHidden: true });
      await control.waitFor();
      const was = (await control.getAttribute('aria-checked')) === 'true';
      await desk.misses(device.mac, [method]);
      await control.click();
      await isOn(control, !was);
      // The cover alone waits ten seconds for an answer.
      await expect.poll(() => control.getAttribute('aria-checked'), { timeout: 30_000 }).toBe(String(was));
      // Not by a page that has been left.
      await expect.poll(() => control.isVisible()).toBe(true);
    }),
  );
});
