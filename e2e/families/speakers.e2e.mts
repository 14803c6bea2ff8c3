/** Browser tests for Bluetooth speakers, which use either binary frames or JSON. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { drag, isOn, openPerson, reads } from '../person.mts';

const timeClock = 'A4:C1:38:00:00:0B';

async function openDeviceList() {
  // High enough to show all tiles of a category, because the list only renders visible tiles.
  const desk = await openPerson({ height: 2400 });
  const { page } = desk;
  await page.getByTestId(`tile-${timeClock}`).waitFor();
  return {
    ...desk,
    getChip: (name: string) => page.getByRole('radio', { name, exact: true }),
    getTrack: (name: string | RegExp) => page.getByTestId('tracks').getByRole('radio', { name }),
    closeSheet: () => page.getByTestId('sheet-close').click(),
    waitUntilDisconnected: () => soon(async () => expect(await desk.phoneHolds()).toMatchObject({ links: [] })),
    async openSpeakerSearch() {
      await page.getByTestId(`tile-${timeClock}`).click(tileCorner);
      await desk.tap('Bluetooth');
    },
    async chooseSpeaker(name: string) {
      await page.getByRole('radio', { name: 'List', exact: true }).click();
      await desk.tap(name);
    },
    async setPassword(digits: string) {
      await soon(async () => expect(await desk.field('Password').inputValue()).toBe('0000'));
      expect(await desk.field('Password').getAttribute('type')).toBe('password');
      await desk.fill('Password', digits);
      await page.getByTestId('set-password').click();
      await desk.toast('Operation succeeded');
    },
  };
}

test.concurrent('a speaker with binary frames can be controlled, and is stored unless its handshake fails', async () => {
  const desk = await openDeviceList();
  const { page, getChip, getTrack, tap } = desk;
  // The device list scans once for power supplies. Wait for that, because later the test checks that nothing scans.
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'scan')).toBe(true));
  await desk.phone({ speakers: { token: 'wrong' } });
  await desk.openSpeakerSearch();
  await desk.chooseSpeaker('Velmorax-App-08');
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'read')).toBe(true));
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await desk.waitUntilDisconnected();

  await desk.phone({ speakers: { token: 'right' } });
  await tap('Search Device');
  await tap('Velmorax-App-12');
  await reads(page.getByTestId('version'), 'Version V1.2.2');
  await isOn(getChip('USB'));
  await soon(async () => expect(await desk.field('Device Name').inputValue()).toBe('VELMORAX'));
  await tap('Play');
  await desk.button('Pause').waitFor();
  for (const name of ['Random', 'CUSTOM']) {
    await getChip(name).click();
    await isOn(getChip(name));
  }
  await drag(page.getByTestId('volume-slider'), [1, 0.5]);
  await reads(page.getByTestId('volume'), 'Volume 30');
  await page.getByTestId('prompt-tone').click();
  await isOn(page.getByTestId('prompt-tone'), false);
  await desk.setPassword('8642');

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack('茉莉花').click();
  await isOn(getTrack('茉莉花'));
  await tap('Click and load more');
  await getTrack('The long way home over the northern hills (live)').waitFor();
  await tap('Click and load more');
  await getTrack('雨打芭蕉').waitFor();
  expect(await desk.button('Click and load more').count()).toBe(0);
  await desk.closeSheet();
  await reads(page.getByTestId('track-count'), '12');

  await tap('Equalizer adjustment');
  await reads(page.getByTestId('gain'), '3 2 0 -1 -2 0 1 2 4 -8');
  await drag(page.getByRole('slider', { name: '1K', exact: true }), [0.5, 0]);
  await soon(async () => expect((await desk.log()).map(({ hex }) => hex).join()).toContain('7e0f25030208090a'));
  await tap('Reset');
  await reads(page.getByTestId('gain'), '0 0 0 0 0 0 0 0 0 0');
  await desk.closeSheet();

  await getChip('Audio card').click();
  await isOn(getChip('Audio card'));
  await getChip('BT').click();
  await getChip('Random').waitFor({ state: 'detached' });
  await tap('Disconnect');
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await desk.waitUntilDisconnected();
  await desk.back();
  await page.getByTestId('scan').waitFor({ state: 'detached' });
  await desk.back();

  await page.getByRole('tab', { name: /Bluetooth/ }).click();
  const tiles = page.getByTestId(/^tile-/);
  await soon(async () => expect(await tiles.count()).toBe(1));
  await reads(tiles, 'Velmorax-App-12');
  await desk.keepsSecret('8642', '38363432', '38 36 34 32');
  await desk.clearLog();
  await tiles.click(tileCorner);
  await isOn(getChip('BT'));
  await reads(page.getByTestId('volume'), 'Volume 30');
  expect((await desk.log()).filter(({ op }) => op === 'scan')).toEqual([]);
  await desk.phone({ drop: true });
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await tiles.waitFor();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a speaker that reports no version has volume buttons and no settings', async () => {
  const desk = await openDeviceList();
  const { page } = desk;
  await desk.phone({ speakers: { version: false } });
  await desk.openSpeakerSearch();
  await desk.chooseSpeaker('Velmorax-App-08');
  await reads(page.getByTestId('volume'), '12Volume');
  await desk.tap('Volume up');
  await reads(page.getByTestId('volume'), '13Volume');
  expect([await desk.getChip('CUSTOM').count(), await page.getByTestId('prompt-tone').count()]).toEqual([0, 0]);
  await desk.back();
  await desk.waitUntilDisconnected();
  expect(desk.errors).toEqual([]);
});

test.concurrent('a speaker with JSON messages can be controlled from an iPhone, also after a reconnect', async () => {
  const desk = await openDeviceList();
  const { page, getChip, getTrack, tap } = desk;
  // An iPhone receives most messages of this speaker in parts.
  await desk.phone({ system: 'iphone' });
  await page.getByTestId('add-device').click();
  await page.getByTestId('way-bluetooth').click();
  await desk.chooseSpeaker('Velmorax-App-26');
  await reads(page.getByTestId('now-playing'), 'Morning trainUSBListCycle · NORMAL');
  await tap('Next track');
  await reads(page.getByTestId('now-playing'), '茉莉花');
  await drag(page.getByTestId('volume-slider'), [0, 0.5]);

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack(/^20 /).waitFor();
  await desk.phone({ drop: true, speakers: { notifies: 'a7f4' } });
  await tap('Reconnect');
  await desk.button('Click and load more').click();
  await getTrack(/^40 /).waitFor();
  await tap('Click and load more');
  await getTrack(/^45 /).waitFor();
  expect(await desk.button('Click and load more').count()).toBe(0);
  await getTrack('Tide 4').click();
  await reads(page.getByTestId('now-playing'), 'Tide 4');
  await reads(page.getByTestId('track-count'), /^45$/);
  await reads(page.getByTestId('volume'), 'Volume 0');

  await page.getByTestId('tab-effect').click();
  await getChip('JAZZ').click();
  await reads(page.getByTestId('now-playing'), 'JAZZ');
  await tap('Equalizer adjustment');
  await reads(page.getByTestId('gain'), '3 2 0 -1 -2 0 1 2 4 -8');
  await page.getByRole('slider', { name: '20K' }).press('ArrowUp');
  await reads(page.getByTestId('gain'), '4 -7');
  await desk.closeSheet();
  await page.getByTestId('tab-settings').click();
  await desk.setPassword('8642');

  // Only an iPhone splits long commands by itself.
  await desk.phone({ system: 'android', drop: true, speakers: { mtu: 23 } });
  await tap('Reconnect');
  await reads(page.getByRole('alert'), '报文超过 20 字节');
  await tap('Disconnect');
  await desk.waitUntilDisconnected();
  // Search for the password with its quotes, because a time may contain the same four digits.
  await desk.keepsSecret('"8642"');
  expect(desk.errors).toEqual([]);
});
