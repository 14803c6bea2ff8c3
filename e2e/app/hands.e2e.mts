/** Hands that tap twice where once is enough: the second tap switches nothing and leaves nothing. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { openPerson } from '../person.mts';

const lamp = 'A4:C1:38:00:00:01';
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
