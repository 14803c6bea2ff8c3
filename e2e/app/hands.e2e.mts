/** What a hand does besides tapping exactly once, where a slip would switch a real device. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { openPerson } from '../person.mts';

const lamp = 'A4:C1:38:00:00:01';
const pad = 'A4:C1:38:00:00:0A';
const master = 'A4:C1:38:00:F5:A1';

test.concurrent.each(['finger', 'mouse'] as const)(
  'a %s that taps a tile, an arrow or a button twice does it once',
  async hand => {
    const desk = await openPerson();
    const { page } = desk;
    const commands = async () =>
      (await desk.published(`ServerProducerToClient${lamp}`)).filter(text => text.includes('operate'));
    const tile = page.getByTestId(`tile-${lamp}`);
    const relay = page.getByTestId('relay');
    // The second tap would meet the power button, which comes from the right.
    await desk.tapTwice(tile, hand, { x: 150, y: 15 });
    await relay.waitFor();
    expect(await commands()).toEqual([]);

    await desk.tap('Timer 1');
    await desk.tap('Add');
    await desk.tapTwice(page.getByTestId('back').last(), hand);
    await page.getByTestId('time').waitFor({ state: 'detached' });
    await desk.button('Add').waitFor();
    await desk.back();
    await relay.waitFor();
    expect(desk.faults()).toEqual([]);
  },
);

test.concurrent('the second tap on a choice does not reach the panel below', async () => {
  // So high that a button of the panel, which clears an alarm, lies below the slave's row.
  const desk = await openPerson({ height: 2000 });
  const { page } = desk;
  await desk.phone({ lan: { devices: [] } });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await page.getByTestId(`tile-${master}`).click(tileCorner);
  await page.getByTestId('slave-1').waitFor();
  await desk.tap('Batch Ctrl');
  await page.getByRole('radio', { name: 'More' }).click();
  await desk.tapTwice(page.getByTestId('picker').getByText('Slave 002'));
  await page.getByTestId('picker').waitFor({ state: 'detached' });
  const cleared = async () => (await desk.published(`APPWT${master}`)).filter(text => text.includes('listclear'));
  expect(await cleared()).toEqual([]);
  await page.getByRole('checkbox', { name: 'Alarm' }).click();
  await soon(async () => expect(await cleared()).toEqual(['{"method":"listclear","param":[2,1]}']));
});

test.concurrent('the second tap on "yes" does not answer the next question', async () => {
  const desk = await openPerson({ account: 'abroad', language: 'zh' });
  const { page } = desk;
  await desk.open('ZhuXiaoScreen', {});
  await desk.fill('请输入您要注销的账号', 'owner@example.com');
  await page.getByRole('checkbox').click();
  await desk.tap('确认');
  await desk.tapTwice(desk.button('确定'));
  await page.getByTestId('alert').getByText('确认删除账号信息吗').waitFor();
  await desk.tap('取消');
  await page.getByTestId('alert').waitFor({ state: 'detached' });
  expect((await desk.log()).filter(({ path }) => path?.includes('cancelUser'))).toEqual([]);
});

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

test.concurrent('two taps on "upgrade" renew a heating pad once', async () => {
  const desk = await openPerson();
  const { page } = desk;
  await page.getByTestId(`tile-${pad}`).click(tileCorner);
  await desk.tapTwice(page.getByTestId('upgrade'));
  const orders = async () => (await desk.published(`ServerProducerToClient${pad}`)).filter(text => /upload/.test(text));
  await soon(async () => expect(await orders()).not.toEqual([]));
  await page.waitForTimeout(500);
  expect(await orders()).toHaveLength(1);
});

test.concurrent('what a field refuses makes no other number of the rest', async () => {
  const desk = await openPerson({ height: 2600 });
  const { page } = desk;
  await page.getByRole('tab', { name: 'Workshop' }).click();
  const sent = async (method: string) =>
    (await desk.published('')).flatMap(
      text => new RegExp(`"method":"${method}","param":([^,]+)`).exec(text)?.[1] ?? [],
    );
  const fields = [
    ['01:05', page.getByTestId('setPoint'), '75.5', 'stemp', '75'],
    // The first is no address.
    ['00:10', desk.field('Addr'), '30030', 'slaveadd', '30'],
  ] as const;
  for (const [mac, field, keys, method, number] of fields) {
    await page.getByTestId(`tile-A4:C1:38:00:${mac}`).click(tileCorner);
    await desk.typeInto(field, keys);
    await page.keyboard.press('Enter');
    await soon(async () => expect(await sent(method)).toEqual([number]));
    await desk.back();
  }
  expect(desk.faults()).toEqual([]);
});

test.concurrent('an impatient second tap adds no second record', async () => {
  const desk = await openPerson();
  const { page } = desk;
  await page.getByTestId(`tile-${lamp}`).click(tileCorner);
  await desk.tap('Timer 1');
  await desk.tap('Add');
  await desk.answer({ path: '/api/device/createDingShi', delay: 1500 });
  await desk.tap('Save');
  await page.waitForTimeout(500);
  await desk.tap('Save');
  await desk.button('Add').waitFor();
  expect((await desk.log()).filter(({ path }) => path?.endsWith('createDingShi'))).toHaveLength(1);
});
