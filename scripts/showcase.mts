/** `npm run showcase` creates the picture in the README: five screens of the running app, side by side. */
import { writeFileSync } from 'node:fs';

import type { Locator, Page } from 'playwright-core';

// Import this first, because it sets environment variables that the other modules read.
import { buildWebApp } from './prepare.mjs';
import { closeApps, openApp } from '../e2e/openApp.mts';
import { colors } from '../src/widgets/theme.ts';

const file = 'docs/app.png';
const maxBytes = 400_000;
const [width, height, gap] = [390, 800, 24];

/** The devices whose screens are shown: the name in the sandbox, and the element of the screen that appears last. */
const showcasedDevices: [name: string, last: (page: Page) => Locator][] = [
  ['Bulb store', page => page.getByTestId('line-chart').locator('svg')],
  ['Lab supply', page => page.getByTestId('line-voltage')],
  ['Seed fridge', page => page.getByText(/^avg /)],
  ['Photo clock', page => page.getByTestId('weather-today')],
];

await buildWebApp();
const { page, getDevices } = await openApp({ width, height });
page.setDefaultTimeout(60_000);
const allDevices = await getDevices();

const screenshots: string[] = [];
async function takeScreenshot(lastElement: Locator) {
  await lastElement.first().waitFor({ state: 'attached' });
  // Histories load in several parts, and a live chart shows a line only after some reports.
  await page.waitForTimeout(8000);
  screenshots.push((await page.screenshot()).toString('base64'));
}

await takeScreenshot(page.getByTestId(/^toggle-/));
for (const [name, findLastElement] of showcasedDevices) {
  const device = allDevices.find(({ record }) => record.nickName === name);
  if (!device) throw new Error(`the sandbox has no device "${name}"`);
  await page.getByRole('tab', { name: device.category, exact: true }).click();
  const tile = page.getByTestId(`tile-${device.mac}`);
  await page.mouse.move(width / 2, height / 2);
  // Scroll to the tile: the list renders only the tiles near the visible part.
  for (let turns = 0; turns < 30 && !(await tile.isVisible()); turns++) {
    await page.mouse.wheel(0, 300);
    await page.waitForTimeout(300);
  }
  await tile.click({ position: { x: 20, y: 15 } });
  await takeScreenshot(findLastElement(page));
  await page.getByTestId('back').last().click();
}

const collagePage = await page.context().newPage();
await collagePage.setViewportSize({ width: screenshots.length * (width + gap) + gap, height: height + 2 * gap });
const frame = `width:${width}px;border-radius:22px;box-shadow:0 0 0 5px ${colors.text}`;
await collagePage.setContent(
  `<body style="margin:0;padding:${gap}px;display:flex;gap:${gap}px">
    ${screenshots.map(screenshot => `<img style="${frame}" src="data:image/png;base64,${screenshot}">`).join('')}
  </body>`,
);
const image = await collagePage.screenshot({ scale: 'css', omitBackground: true });
await closeApps();

if (image.length > maxBytes) throw new Error(`the picture has ${image.length} bytes, more than ${maxBytes}`);
writeFileSync(file, image);
console.log(`${file}: ${Math.round(image.length / 1000)} KB`);
process.exit();
