/** Browser tests for Bluetooth speakers, which use either binary frames or JSON. */
import { expect, test } from 'vitest';

import { tileCorner, waitFor } from '../openApp.mts';
import { drag, openAppWithInput, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

const timeClock = 'A4:C1:38:00:00:0B';

async function openDeviceList() {
  // High enough to show all tiles of a category, because the list only renders visible tiles.
  const app = await openAppWithInput({ height: 2400 });
  const { page } = app;
  await page.getByTestId(`tile-${timeClock}`).waitFor();
  return {
    ...app,
    getChip: (name: string) => page.getByRole('radio', { name, exact: true }),
    getTrack: (name: string | RegExp) => page.getByTestId('tracks').getByRole('radio', { name }),
    closeSheet: () => page.getByTestId('sheet-close').click(),
    waitUntilDisconnected: () => waitFor(async () => expect(await app.getPhoneUsage()).toMatchObject({ links: [] })),
    async openSpeakerSearch() {
      await app.openTile(timeClock);
      await app.tap('Bluetooth');
    },
    async chooseSpeaker(name: string) {
      await page.getByRole('radio', { name: 'List', exact: true }).click();
      await app.tap(name);
    },
    async setPassword(digits: string) {
      await waitFor(async () => expect(await app.field('Password').inputValue()).toBe('0000'));
      expect(await app.field('Password').getAttribute('type')).toBe('password');
      await app.fill('Password', digits);
      await page.getByTestId('set-password').click();
      await app.waitForToast('Operation succeeded');
    },
  };
}

test.concurrent('a speaker with binary frames can be controlled, and is stored unless its handshake fails', async () => {
  const app = await openDeviceList();
  const { page, getChip, getTrack, tap } = app;
  // The device list scans once for power supplies. Wait for that, because later the test checks that nothing scans.
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'scan')).toBe(true));
  await app.changePhone({ speakers: { token: 'wrong' } });
  await app.openSpeakerSearch();
  await app.chooseSpeaker('Velmorax-App-08');
  await waitFor(async () => expect((await app.getLog()).some(({ op }) => op === 'read')).toBe(true));
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await app.waitUntilDisconnected();

  await app.changePhone({ speakers: { token: 'right' } });
  await tap('Search Device');
  await tap('Velmorax-App-12');
  await waitForTextIn(page.getByTestId('version'), 'Version V1.2.2');
  await waitUntilOn(getChip('USB'));
  await waitFor(async () => expect(await app.field('Device Name').inputValue()).toBe('VELMORAX'));
  await tap('Play');
  await app.button('Pause').waitFor();
  for (const name of ['Random', 'CUSTOM']) {
    await getChip(name).click();
    await waitUntilOn(getChip(name));
  }
  await drag(page.getByTestId('volume-slider'), [1, 0.5]);
  await waitForTextIn(page.getByTestId('volume'), 'Volume 30');
  await page.getByTestId('prompt-tone').click();
  await waitUntilOff(page.getByTestId('prompt-tone'));
  await app.setPassword('8642');

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack('茉莉花').click();
  await waitUntilOn(getTrack('茉莉花'));
  await tap('Click and load more');
  await getTrack('The long way home over the northern hills (live)').waitFor();
  await tap('Click and load more');
  await getTrack('雨打芭蕉').waitFor();
  expect(await app.button('Click and load more').count()).toBe(0);
  await app.closeSheet();
  await waitForTextIn(page.getByTestId('track-count'), '12');

  await tap('Equalizer adjustment');
  await waitForTextIn(page.getByTestId('gain'), '3 2 0 -1 -2 0 1 2 4 -8');
  await drag(page.getByRole('slider', { name: '1K', exact: true }), [0.5, 0]);
  await waitFor(async () => expect((await app.getLog()).map(({ hex }) => hex).join()).toContain('7e0f25030208090a'));
  await tap('Reset');
  await waitForTextIn(page.getByTestId('gain'), '0 0 0 0 0 0 0 0 0 0');
  await app.closeSheet();

  await getChip('Audio card').click();
  await waitUntilOn(getChip('Audio card'));
  await getChip('BT').click();
  await getChip('Random').waitFor({ state: 'detached' });
  await tap('Disconnect');
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await app.waitUntilDisconnected();
  await app.goBack();
  await page.getByTestId('scan').waitFor({ state: 'detached' });
  await app.goBack();

  await page.getByRole('tab', { name: /Bluetooth/ }).click();
  const tiles = page.getByTestId(/^tile-/);
  await waitFor(async () => expect(await tiles.count()).toBe(1));
  await waitForTextIn(tiles, 'Velmorax-App-12');
  await app.expectNotExposed('8642', '38363432', '38 36 34 32');
  await app.clearLog();
  await tiles.click(tileCorner);
  await waitUntilOn(getChip('BT'));
  await waitForTextIn(page.getByTestId('volume'), 'Volume 30');
  expect((await app.getLog()).filter(({ op }) => op === 'scan')).toEqual([]);
  await app.changePhone({ drop: true });
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await tiles.waitFor();
  expect(app.errors).toEqual([]);
});

test.concurrent('a speaker that reports no version has volume buttons and no settings', async () => {
  const app = await openDeviceList();
  const { page } = app;
  await app.changePhone({ speakers: { version: false } });
  await app.openSpeakerSearch();
  await app.chooseSpeaker('Velmorax-App-08');
  await waitForTextIn(page.getByTestId('volume'), '12Volume');
  await app.tap('Volume up');
  await waitForTextIn(page.getByTestId('volume'), '13Volume');
  expect([await app.getChip('CUSTOM').count(), await page.getByTestId('prompt-tone').count()]).toEqual([0, 0]);
  await app.goBack();
  await app.waitUntilDisconnected();
  expect(app.errors).toEqual([]);
});

test.concurrent('a speaker with JSON messages can be controlled from an iPhone, also after a reconnect', async () => {
  const app = await openDeviceList();
  const { page, getChip, getTrack, tap } = app;
  // An iPhone receives most messages of this speaker in parts.
  await app.changePhone({ system: 'iphone' });
  await page.getByTestId('add-device').click();
  await page.getByTestId('way-bluetooth').click();
  await app.chooseSpeaker('Velmorax-App-26');
  await waitForTextIn(page.getByTestId('now-playing'), 'Morning trainUSBListCycle · NORMAL');
  await tap('Next track');
  await waitForTextIn(page.getByTestId('now-playing'), '茉莉花');
  await drag(page.getByTestId('volume-slider'), [0, 0.5]);

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack(/^20 /).waitFor();
  await app.changePhone({ drop: true, speakers: { notifies: 'a7f4' } });
  await tap('Reconnect');
  await app.button('Click and load more').click();
  await getTrack(/^40 /).waitFor();
  await tap('Click and load more');
  await getTrack(/^45 /).waitFor();
  expect(await app.button('Click and load more').count()).toBe(0);
  await getTrack('Tide 4').click();
  await waitForTextIn(page.getByTestId('now-playing'), 'Tide 4');
  await waitForTextIn(page.getByTestId('track-count'), /^45$/);
  await waitForTextIn(page.getByTestId('volume'), 'Volume 0');

  await page.getByTestId('tab-effect').click();
  await getChip('JAZZ').click();
  await waitForTextIn(page.getByTestId('now-playing'), 'JAZZ');
  await tap('Equalizer adjustment');
  await waitForTextIn(page.getByTestId('gain'), '3 2 0 -1 -2 0 1 2 4 -8');
  await page.getByRole('slider', { name: '20K' }).press('ArrowUp');
  await waitForTextIn(page.getByTestId('gain'), '4 -7');
  await app.closeSheet();
  await page.getByTestId('tab-settings').click();
  await app.setPassword('8642');

  // Only an iPhone splits long commands by itself.
  await app.changePhone({ system: 'android', drop: true, speakers: { mtu: 23 } });
  await tap('Reconnect');
  await waitForTextIn(page.getByRole('alert'), '报文超过 20 字节');
  await tap('Disconnect');
  await app.waitUntilDisconnected();
  // Search for the password with its quotes, because a time may contain the same four digits.
  await app.expectNotExposed('"8642"');
  expect(app.errors).toEqual([]);
});
