/**
 * Measures the screen of a PWM generator in a browser, while the frequency slider is dragged and ten reports per second
 * arrive.
 */
import { setTimeout as sleep } from 'node:timers/promises';

import { closeApps, openApp } from '../../e2e/openApp.mts';
import { longestTaskMeasurement, watchLongTasks } from '../browserMeasurements.mts';
import type { Measurement } from '../measurement.mts';

const mac = 'A4:C1:38:00:00:17';
const [reportCount, moveCount] = [40, 200];

export default async function bench(): Promise<Measurement[]> {
  const { page, changeDevice, openTile } = await openApp();
  await page.getByRole('tab', { name: 'Workshop' }).click();
  await openTile(mac);
  const slider = page.getByTestId('CH1-FREQ-slider');
  await slider.hover({ position: { x: 1, y: 20 } });
  await changeDevice(mac, { silent: true });
  const { x, y, width } = (await slider.boundingBox())!;

  const getLongestTask = await watchLongTasks(page);
  await page.mouse.down();
  const drag = page.mouse.move(x + width, y + 20, { steps: moveCount });
  const startTime = Date.now();
  for (let n = 1; n <= reportCount; n++) {
    const channel = [3, 20, 500 + n, 0, 1, 100 * n, 0, 0, 300 + n];
    const param = [1, 1, 0, 0, ...channel, ...channel, 1, 0, 0, 0, 10, 0, 0, 60 * n];
    const text = JSON.stringify({ method: 'pwm_return', param });
    await Promise.all([
      changeDevice(mac, { publish: { topic: `PROWT${mac}`, text } }),
      sleep(Math.max(0, startTime + 100 * n - Date.now())),
    ]);
  }
  const rate = (1000 * reportCount) / (Date.now() - startTime);
  await drag;
  await page.getByTestId('CH1-FREQ').getByText('150KHz').waitFor();
  await page.getByTestId('run-time').getByText(`00:${reportCount}`).waitFor();
  await page.mouse.up();
  const task = await getLongestTask();
  await closeApps();
  return [
    longestTaskMeasurement(`a frequency slider dragged over its track at ${rate.toFixed(0)} reports a second`, task),
  ];
}
