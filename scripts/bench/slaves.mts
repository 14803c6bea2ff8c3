/**
 * Measures the list of a master's 247 slaves in a browser, while the master sends it every second: without user input,
 * while it is scrolled, and while it is searched.
 */
import { closeApps, openApp } from '../../e2e/openApp.mts';
import { measureLongestTask } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:F5:A1';

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice, changePhone, openTile } = await openApp();
  await changePhone({ scan: [] });
  await changeDevice(mac, { slaves: 247 });
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await openTile(mac);
  await page.getByTestId('count-all').getByText('247').waitFor();
  // Disconnect the master from the broker, so that the app gets the list over the LAN.
  await page.waitForTimeout(2000);
  await changeDevice(mac, { online: false });

  const idleTask = await measureLongestTask(page, '247 slaves and a list every second', async () => {
    await page.waitForTimeout(5000);
    await changeDevice(mac, { slave: { address: 1, registers: { 15: 2 } } });
    await page.waitForFunction(`document.querySelector('[data-testid=slave-1]').textContent.includes('OCP')`);
  });

  await page.mouse.move(200, 500);
  const isAtEndScript = `document.querySelector('[data-testid=slave-247]') !== null`;
  const scrollTask = await measureLongestTask(page, '247 slaves, scrolled to the end', async () => {
    for (let turns = 0; !(await page.evaluate(isAtEndScript)); turns++) {
      if (turns > 400) throw new Error('the last slave was not found');
      await page.mouse.wheel(0, 200);
      await page.waitForTimeout(30);
    }
  });

  await page.locator('[data-testid=slaves] input').focus();
  const searchTask = await measureLongestTask(page, '247 slaves, searched', async () => {
    for (const query of ['1', '20', '13', '9', 'slave 2']) {
      await page.keyboard.type(query, { delay: 250 });
      for (const _ of query) await page.keyboard.press('Backspace', { delay: 250 });
    }
  });
  await closeApps();

  return [idleTask, scrollTask, searchTask];
}
