/** Browser tests of the start of the app, its tabs, and its connection to the broker. */
import { expect, test } from 'vitest';

import { openApp, waitFor } from '../openApp.mts';

test('without a login, the app shows only the sign-in screen, also when requests fail during the start', async () => {
  const { page, changeResponses, errors, getLog, url } = await openApp({ account: null });
  await page.getByTestId('visitor').waitFor();
  expect(await page.getByRole('tablist').count()).toBe(0);

  // The back end is unavailable at first, and then another request fails.
  await changeResponses({ path: '/api/guanggao/guangGaoInfo', times: 1, status: 503 });
  await page.route('**/api/user/setLanguage*', route => route.abort(), { times: 1 });
  // On a busy machine, the start-up screen may already be closed when `reload` resolves.
  await Promise.all([page.getByTestId('boot-cover').waitFor(), page.reload()]);
  await page.getByText('Network error click Retry').click();
  await page.getByTestId('visitor').waitFor();

  const calls = (await getLog()).filter(entry => entry.kind === 'rest');
  expect(calls.every(({ token }) => token === null)).toBe(true);
  expect(calls.find(({ path }) => path?.startsWith('/api/appupdate/'))).toMatchObject({
    path: '/api/appupdate/getVersion?lang=en_US',
    field: 'param',
    text: "{appid:'1001'}",
  });
  expect(errors.filter(text => !/Failed to load resource/.test(text))).toEqual([]);
  expect(await (await fetch(`${url}/sandbox/devices`)).json()).not.toHaveLength(0);
});

test('when the first request hangs, the start continues with the next attempt', async () => {
  const { page, changeResponses } = await openApp({ account: null });
  await page.getByTestId('visitor').waitFor();
  await changeResponses({ path: '/api/guanggao/guangGaoInfo', times: 1, delay: 60_000 });
  await page.reload();
  // While a request hangs, a browser holds back an identical one for up to 20 s. The start must not take that long.
  await page.getByTestId('visitor').waitFor({ timeout: 18_000 });
  expect(await page.getByTestId('boot-cover').count()).toBe(0);
});

test('with a login, the app shows its tabs, opens screens above them, and reconnects to the broker', async () => {
  const { page, errors, stopBrokerFor, getLog, clearLog, saveScreenshot } = await openApp();
  const loadedUrls: string[] = [];
  page.on('request', request => loadedUrls.push(request.url()));
  const getTab = (name: string) => page.getByRole('tab', { name, exact: true });
  for (const name of ['Devices', 'Notice', 'Guide', 'Profile']) await getTab(name).waitFor();
  expect(await page.evaluate(() => JSON.stringify(Object.entries(localStorage)))).not.toMatch(/13800138000|loginToken/);

  await getTab('Notice').click();
  const notice = page.frameLocator('iframe').first();
  await notice.getByRole('heading').first().waitFor();
  await saveScreenshot('notice');

  await getTab('Guide').click();
  const manual = page.frameLocator('iframe[src*="/manual"]');
  await manual.getByRole('link').first().click();
  // This link changes the page by script. The phone then reports that a page is loading, but never the end.
  await manual.getByRole('link', { name: 'Relays and switches' }).click();
  await manual.getByRole('heading', { name: 'Relays and switches' }).waitFor();
  await page.getByRole('progressbar').waitFor({ state: 'detached', timeout: 5000 });
  await page.getByTestId('back').click();
  await manual.getByRole('heading', { name: 'Add a device' }).waitFor();
  await page.getByTestId('back').click();
  await waitFor(async () => expect(await page.getByTestId('back').count()).toBe(0));

  // The code of a screen is loaded when the screen is first opened.
  const isAboutPageLoaded = () => loadedUrls.some(address => address.includes('/AboutPage-'));
  await getTab('Profile').click();
  await page.getByText('About us').first().waitFor();
  expect(isAboutPageLoaded()).toBe(false);
  await page.getByText('About us').first().click();
  await page.getByTestId('back').waitFor();
  expect(isAboutPageLoaded()).toBe(true);
  await page.keyboard.press('Escape');
  await getTab('Profile').waitFor();

  await clearLog();
  await stopBrokerFor(2);
  await waitFor(async () => expect((await getLog()).filter(({ kind }) => kind === 'connect')).toHaveLength(1));
  await waitFor(async () => expect((await getLog()).some(({ kind }) => kind === 'subscribe')).toBe(true));
  expect(errors.filter(text => !/WebSocket/.test(text))).toEqual([]);
});

test('if the broker closes the connection after each subscription, the app reconnects less and less often', async () => {
  const { page, getLog, clearLog, disturbBroker } = await openApp();
  const countLogEntries = async (kind: string) => (await getLog()).filter(entry => entry.kind === kind).length;
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await waitFor(async () => expect(await countLogEntries('publish')).toBeGreaterThan(0));
  await disturbBroker('closes');
  await clearLog();
  await page.waitForTimeout(10_000);
  // The app connects after 0, 1, 3 and 7 s. Each time, the device list sends two requests.
  expect(await countLogEntries('connect')).toBeGreaterThan(1);
  expect(await countLogEntries('connect')).toBeLessThan(6);
  expect(await countLogEntries('rest')).toBeLessThan(14);
});
