/** Both kinds of Bluetooth speaker, from the list to the end. */
import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { drag, isOn, openPerson, reads } from '../person.mts';

const clock = 'A4:C1:38:00:00:0B';

async function openList() {
  // So high that every tile of a category is drawn.
  const person = await openPerson({ height: 2400 });
  const { page } = person;
  await page.getByTestId(`tile-${clock}`).waitFor();
  const getPhoneState = person.phoneHolds;
  return {
    ...person,
    getChip: (name: string) => page.getByRole('radio', { name, exact: true }),
    getTrack: (name: string | RegExp) => page.getByTestId('tracks').getByRole('radio', { name }),
    closeSheet: () => page.getByTestId('sheet-close').click(),
    waitUntilDisconnected: () => soon(async () => expect(await getPhoneState()).toMatchObject({ links: [] })),
    async openSearch() {
      await page.getByTestId(`tile-${clock}`).click(tileCorner);
      await person.tap('Bluetooth');
    },
    async chooseSpeaker(name: string) {
      await page.getByRole('radio', { name: 'List', exact: true }).click();
      await person.tap(name);
    },
    async setPassword(digits: string) {
      await soon(async () => expect(await person.field('Password').inputValue()).toBe('0000'));
      expect(await person.field('Password').getAttribute('type')).toBe('password');
      await person.fill('Password', digits);
      await page.getByTestId('set-password').click();
      await person.toast('Operation succeeded');
    },
  };
}

test.concurrent('a frame speaker is found, played and remembered; one that fails the handshake is not', async () => {
  const person = await openList();
  const { page, getChip, getTrack, tap } = person;
  // The list scans once, for power supplies: that must not pass for the speaker's scan later.
  await soon(async () => expect((await person.log()).some(({ op }) => op === 'scan')).toBe(true));
  await person.phone({ speakers: { token: 'wrong' } });
  await person.openSearch();
  await person.chooseSpeaker('Velmorax-App-08');
  await soon(async () => expect((await person.log()).some(({ op }) => op === 'read')).toBe(true));
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await person.waitUntilDisconnected();

  await person.phone({ speakers: { token: 'right' } });
  await tap('Search Device');
  await tap('Velmorax-App-12');
  await reads(page.getByTestId('version'), 'Version V1.2.2');
  await isOn(getChip('USB'));
  await soon(async () => expect(await person.field('Device Name').inputValue()).toBe('VELMORAX'));
  await tap('Play');
  await person.button('Pause').waitFor();
  for (const name of ['Random', 'CUSTOM']) {
    await getChip(name).click();
    await isOn(getChip(name));
  }
  await drag(page.getByTestId('volume-slider'), [1, 0.5]);
  await reads(page.getByTestId('volume'), 'Volume 30');
  await page.getByTestId('prompt-tone').click();
  await isOn(page.getByTestId('prompt-tone'), false);
  await person.setPassword('8642');

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack('茉莉花').click();
  await isOn(getTrack('茉莉花'));
  await tap('Click and load more');
  await getTrack('The long way home over the northern hills (live)').waitFor();
  await tap('Click and load more');
  await getTrack('雨打芭蕉').waitFor();
  expect(await person.button('Click and load more').count()).toBe(0);
  await person.closeSheet();
  await reads(page.getByTestId('track-count'), '12');

  await tap('Equalizer adjustment');
  await reads(page.getByTestId('gain'), '3 2 0 -1 -2 0 1 2 4 -8');
  await drag(page.getByRole('slider', { name: '1K', exact: true }), [0.5, 0]);
  await soon(async () => expect((await person.log()).map(({ hex }) => hex).join()).toContain('7e0f25030208090a'));
  await tap('Reset');
  await reads(page.getByTestId('gain'), '0 0 0 0 0 0 0 0 0 0');
  await person.closeSheet();

  await getChip('Audio card').click();
  await isOn(getChip('Audio card'));
  await getChip('BT').click();
  await getChip('Random').waitFor({ state: 'detached' });
  await tap('Disconnect');
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await person.waitUntilDisconnected();
  await person.back();
  await page.getByTestId('scan').waitFor({ state: 'detached' });
  await person.back();

  await page.getByRole('tab', { name: /Bluetooth/ }).click();
  const tiles = page.getByTestId(/^tile-/);
  await soon(async () => expect(await tiles.count()).toBe(1));
  await reads(tiles, 'Velmorax-App-12');
  await person.keepsSecret('8642', '38363432', '38 36 34 32');
  await person.clearLog();
  await tiles.click(tileCorner);
  await isOn(getChip('BT'));
  await reads(page.getByTestId('volume'), 'Volume 30');
  expect((await person.log()).filter(({ op }) => op === 'scan')).toEqual([]);
  await person.phone({ drop: true });
  await page.getByTestId('speaker').waitFor({ state: 'detached' });
  await tiles.waitFor();
  expect(person.errors).toEqual([]);
});

test.concurrent('a frame speaker without a version has a stepper and no settings', async () => {
  const person = await openList();
  const { page } = person;
  await person.phone({ speakers: { version: false } });
  await person.openSearch();
  await person.chooseSpeaker('Velmorax-App-08');
  await reads(page.getByTestId('volume'), '12Volume');
  await person.tap('Volume up');
  await reads(page.getByTestId('volume'), '13Volume');
  expect([await person.getChip('CUSTOM').count(), await page.getByTestId('prompt-tone').count()]).toEqual([0, 0]);
  await person.back();
  await person.waitUntilDisconnected();
  expect(person.errors).toEqual([]);
});

test.concurrent('the JSON speaker is reached through adding a device, and works again after a lost link', async () => {
  const person = await openList();
  const { page, getChip, getTrack, tap } = person;
  await page.getByTestId('add-device').click();
  await page.getByTestId('way-bluetooth').click();
  await person.chooseSpeaker('Velmorax-App-26');
  await reads(page.getByTestId('now-playing'), 'Morning trainUSBListCycle · NORMAL');
  await tap('Next track');
  await reads(page.getByTestId('now-playing'), '茉莉花');
  await drag(page.getByTestId('volume-slider'), [0, 0.5]);

  await page.getByRole('button', { name: 'U disk music list' }).click();
  await getTrack(/^20 /).waitFor();
  await person.phone({ drop: true, speakers: { notifies: 'a7f4' } });
  await tap('Reconnect');
  await person.button('Click and load more').click();
  await getTrack(/^40 /).waitFor();
  await tap('Click and load more');
  await getTrack(/^45 /).waitFor();
  expect(await person.button('Click and load more').count()).toBe(0);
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
  await person.closeSheet();
  await page.getByTestId('tab-settings').click();
  await person.setPassword('8642');

  await person.phone({ drop: true, speakers: { mtu: 23 } });
  await tap('Reconnect');
  await reads(page.getByRole('alert'), '报文超过 20 字节');
  await tap('Disconnect');
  await person.waitUntilDisconnected();
  // Times in the log may hold any four digits.
  await person.keepsSecret('"8642"');
  expect(person.errors).toEqual([]);
});
