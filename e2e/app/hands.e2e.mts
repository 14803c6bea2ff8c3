/** What a hand does besides tapping exactly, where a slip would set a real device. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { openPerson } from '../person.mts';

test.concurrent('a finger that scrolls a page from a slider sets nothing, and one that goes sideways does', async () => {
  const desk = await openPerson();
  const { page } = desk;
  const sliders = [
    ['Home', '00:0A', 'temp', '"s_temp"'],
    ['Home', '00:02', 'duty', 'setpwmduty'],
    ['Home', '00:0B', 'level-slider', '"BL"'],
    ['Workshop', '00:10', 'freq-slider', '"fre"'],
    // It sends the value under its thumb after every touch: here that of the device itself, 20 kHz.
    ['Workshop', '00:17', 'CH1-FREQ-slider', 'CH1-FREQ', '"param":[3,20]'],
  ] as const;
  for (const [category, mac, id, command, old] of sliders) {
    await page.setViewportSize({ width: 390, height: 3200 });
    await page.getByText(category, { exact: true }).click();
    await page.getByTestId(`tile-A4:C1:38:00:${mac}`).click(tileCorner);
    const slider = page.getByTestId(id);
    await slider.waitFor();
    await page.setViewportSize({ width: 390, height: 420 });
    await slider.scrollIntoViewIfNeeded();
    const value = () => slider.getAttribute('aria-valuetext');
    const place = async () => (await slider.boundingBox())!.y;
    const sent = async () => (await desk.published('')).filter(text => text.includes(command));
    await desk.clearLog();

    const [before, from] = [await value(), await place()];
    await desk.swipe(slider, 8, from > 210 ? -120 : 120);
    expect(await place()).not.toBe(from);
    const isOld = (await sent()).map(text => text.includes(String(old)));
    expect([await value(), isOld]).toEqual([before, old ? [true] : []]);

    await desk.clearLog();
    await desk.swipe(slider, -90, 12);
    await soon(async () => expect(await value()).not.toBe(before));
    expect(await sent()).toHaveLength(1);
    await desk.back();
  }
  expect(desk.errors).toEqual([]);
});
