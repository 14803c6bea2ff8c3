/** The weather clock's screens against the sandbox's clocks, and two owners who chat through theirs. */
import { decode, encode } from 'jpeg-js';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { type DeskOptions, soon } from '../desk.mts';
import { drag, isOn, openPerson, reads } from '../person.mts';

const bedside = 'A4:C1:38:00:00:0C';
const friends = 'A4:C1:38:00:06:01';
const photoClock = 'A4:C1:38:00:06:02';
const displaySupply = 'A4:C1:38:00:02:53';

async function openOwner(options: DeskOptions = {}) {
  const person = await openPerson(options);
  const { page, url } = person;
  const fetchFromSandbox = async <T,>(path: string) => (await (await fetch(`${url}/sandbox/${path}`)).json()) as T;
  return {
    ...person,
    async openTile(mac: string) {
      const { category } = (await person.devices()).find(one => one.mac === mac)!;
      if (options.account !== 'second') await page.getByRole('tab', { name: category, exact: true }).click();
      const tile = page.getByTestId(`tile-${mac}`);
      await page
        .getByTestId(/^tile-/)
        .first()
        .hover();
      await soon(async () => {
        if (!(await tile.count())) await page.mouse.wheel(0, 400);
        expect(await tile.count()).toBe(1);
      });
      await tile.click();
    },
    waitForText: (text: string | RegExp) =>
      page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor(),
    tapHeaderButton: () => page.getByTestId('header-button').last().click(),
    /** Whether any code that the page has fetched so far holds this word. */
    hasLoaded: (word: string) =>
      page.evaluate(async searchedWord => {
        const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'));
        const texts = await Promise.all(scripts.map(async ({ name }) => (await fetch(name)).text()));
        return texts.some(text => text.includes(searchedWord));
      }, word),
    /** Without their time. */
    getCommands: async (method: string, mac = bedside) =>
      (await person.published(`APPWT${mac}`))
        .filter(text => text.startsWith(`{"method":"${method}"`))
        .map(text => text.replace(/^.*?"param":|,"time":\d+}$/g, '')),
    readDeviceFile: async (mac: string, name: string) =>
      Buffer.from((await fetchFromSandbox<Record<string, string>>(`device/${mac}/files`))[name] ?? '', 'base64'),
  };
}
type Owner = Awaited<ReturnType<typeof openOwner>>;

test.concurrent('weather, city and zone, night light and settings', async () => {
  const { page, tap, back, waitForText, getCommands, ...desk } = await openOwner();
  const weatherQuery = page.waitForRequest(/getWeatherInfo3/, { timeout: 30_000 });
  await desk.openTile(bedside);
  await reads(page.getByTestId('weather-today'), 'aqi:');
  expect((await weatherQuery).headers()['content-type']).toBe('application/json');
  expect(await page.getByTestId('indoor-temp').innerText()).toMatch(/^\d+\.\d℃/);
  await desk.picture('clock');
  const weather = await page.getByTestId('weather-days').innerText();

  expect(await desk.hasLoaded('Paulo')).toBe(false);
  await page.getByTestId('weather-city').click();
  await desk.fill('Search region', ' ');
  expect(await desk.hasLoaded('Paulo')).toBe(true);
  await page.getByTestId('city').first().hover();
  await page.mouse.wheel(0, 1e6);
  await waitForText('(Zimbabwe)');
  await desk.fill('Search region', 'china');
  await reads(page.getByTestId('city').first(), 'Nichinan');
  await desk.fill('Search region', 'são paulo');
  await page.getByTestId('city').first().click();
  await reads(page.getByTestId('weather-city'), 'SãoPaulo');
  await soon(async () => expect(await page.getByTestId('weather-days').innerText()).not.toBe(weather));
  await page.getByTestId('weather-zone').click();
  await page.getByRole('radio', { name: 'UTC-3', exact: true }).click();
  await reads(page.getByTestId('weather-zone'), 'UTC-3');
  await page.getByTestId('weather-today').hover();
  await page.mouse.wheel(300, 0);
  await page.getByTestId('weather-page-1').waitFor();
  await page.frameLocator('iframe').locator('text').first().waitFor();
  await desk.picture('clock-days');
  await page.getByRole('tab', { name: 'Weather 1' }).click();
  await page.getByTestId('weather-page-0').waitFor();

  // A report in the middle of a drag leaves the thumb under the finger.
  const report = { topic: `PROWT${bedside}`, text: '{"method":"light","param":[0,0,0,32,60,5]}' };
  await drag(page.getByTestId('brightness'), 0.775, {
    async meanwhile() {
      await desk.device(bedside, { publish: report });
      await isOn(page.getByRole('switch', { name: 'Night light' }), false);
    },
  });
  await soon(async () => expect(await getCommands('lightlv')).toEqual([expect.stringMatching(/^(79|80|81)$/)]));

  await tap('Night light');
  await page.getByRole('radio', { name: 'Breath' }).click();
  await isOn(page.getByRole('radio', { name: 'Breath' }));
  expect(await getCommands('lightcolor')).toEqual([]);
  const { width } = (await page.getByTestId('wheel').boundingBox())!;
  await page.getByTestId('wheel').click({ position: { x: width / 2, y: width / 4 } });
  await soon(async () =>
    expect(await getCommands('lightcolor')).toEqual([expect.stringMatching(/^\[(89|90),(49|50),/)]),
  );
  await desk.picture('clock-light');
  await back();

  await desk.tapHeaderButton();
  await isOn(page.getByTestId('tm_unit-0'));
  await page.getByTestId('tm_unit-1').click();
  await isOn(page.getByTestId('tm_unit-1'));
  await page.getByTestId('start_sleep').click();
  await page.getByRole('radio', { name: '21:00' }).click();
  await reads(page.getByTestId('start_sleep'), '21:00');
  await page.getByTestId('name').click();
  await desk.fill('Device name:', 'Bedside');
  await tap('Confirm');
  await reads(page.getByTestId('name'), 'Bedside');
  await desk.picture('clock-settings');
  await page.getByTestId('firmware-icon').click();
  await waitForText('Upgrade completed');
  await back();
  await reads(page.getByTestId('indoor-temp'), '℉');
  expect(desk.errors).toEqual([]);
});

test.concurrent('an alarm is changed, and a focus period runs, pauses and ends', async () => {
  const { page, tap, back, waitForText, getCommands, ...desk } = await openOwner();
  await desk.openTile(bedside);
  await tap('Alarm');
  await page.getByText('13:30').click();
  await page.getByRole('slider', { name: 'Hour' }).getByText('14', { exact: true }).click();
  await soon(async () =>
    expect(await page.getByRole('slider', { name: 'Hour' }).getAttribute('aria-valuenow')).toBe('14'),
  );
  await desk.fill('Label', 'Tea');
  await tap('Repeat');
  for (const name of ['SUN', 'SAT']) await page.getByRole('checkbox', { name }).click();
  await desk.tapHeaderButton();
  await page.getByRole('button', { name: 'Repeat SAT SUN' }).waitFor();
  await page.getByRole('button', { name: /^Ring/ }).click();
  await page.getByRole('radio', { name: 'My Soul' }).click();
  await desk.tapHeaderButton();
  await page.getByRole('radio', { name: 'Three times' }).click();
  await desk.picture('clock-alarm');
  await tap('Save');
  await isOn(page.getByRole('switch', { name: '14:30' }));
  expect(await getCommands('alarmset')).toEqual(['["Tea",14,30,65,1,5,1],"index":3']);
  await desk.picture('clock-alarms');
  await back();

  await tap('Tomato');
  await page.getByText('Piano practice').click();
  // A finger takes the slider while its number is still being typed.
  await desk.field('Focus').click();
  await desk.swipe(page.getByRole('slider', { name: 'Focus' }), 60, 5);
  await soon(async () => expect(Number(await desk.field('Focus').inputValue())).toBeGreaterThan(60));
  await desk.fill('Focus', '20');
  await desk.picture('clock-plan');
  await tap('Confirm');
  const plan = page.getByTestId('plan').nth(2);
  await reads(plan, '20 Minute');
  await desk.picture('clock-plans');
  await plan.getByText('Start').click();
  await tap('OK');
  await waitForText(/^19:5\d$/);
  await desk.moveClock({ minutes: 13 });
  await tap('Pause');
  await tap('Continue');
  await waitForText(/^0[67]:\d\d$/);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await desk.picture('clock-focus');
  await desk.device(bedside, { endPeriod: true });
  await waitForText('At rest');
  await tap('Stop');
  await tap('Skip rest');
  await reads(plan, 'Completed: 1');
  expect(desk.errors).toEqual([]);
});

const [red, green, blue, yellow] = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [255, 255, 0],
];

/** Upright it is 600 × 800, red and green above blue and yellow. It is stored on its side, as cameras do. */
function createPortrait() {
  const [width, height] = [800, 600];
  const data = Buffer.alloc(4 * width * height);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      data.set((x < 400 ? [green, red] : [yellow, blue])[Number(y >= 300)]!, 4 * (y * width + x));
  const exifTurnedRight = '4578696600004d4d002a00000008000101120003000000010006000000000000';
  const pixels = { width, height, data, exifBuffer: Buffer.from(exifTurnedRight, 'hex') };
  return { name: 'portrait.jpg', mimeType: 'image/jpeg', buffer: encode(pixels, 95).data };
}

/** The colours near the four corners, each channel dark or bright. */
const readCornerColors = (width: number, height: number, getPixel: (at: number) => Iterable<number>) =>
  [10, height - 10].flatMap(y =>
    [10, width - 10].map(x => Array.from(getPixel(y * width + x), channel => (channel > 127 ? 255 : 0))),
  );

async function pickPortrait({ page, tap }: Owner) {
  const fileChooser = page.waitForEvent('filechooser');
  await tap('Select photos from album');
  await (await fileChooser).setFiles(createPortrait());
  await page.getByTestId('crop-stage').locator('img').waitFor({ state: 'attached' });
  // No finger counts before the screen has come to rest.
  await page.getByTestId('crop-stage').click({ trial: true });
}

async function cropAndUpload({ tap, waitForText, tapHeaderButton }: Owner) {
  await tap('Crop');
  await waitForText(/^Crop result/);
  await tapHeaderButton();
  await waitForText('Upload successful');
}

/** Selects a photo and taps one of its controls. Any report of the album ends the selection, so it may take two goes. */
const openPhotoControl = ({ button }: Owner, slot: number, control: string, openedElement: Locator) =>
  soon(async () => {
    if (await button(`Photo ${slot}`).count()) await button(`Photo ${slot}`).click();
    if (!(await openedElement.count())) await button(`${control} ${slot}`).click({ timeout: 5000 });
    await openedElement.waitFor({ timeout: 3000 });
  });

/** What the slot's page shows. */
async function readShownColors({ page }: Owner) {
  const { width, height, data } = decode(await page.getByTestId('slot-photo').screenshot({ type: 'jpeg' }));
  return readCornerColors(width, height, at => data.subarray(4 * at, 4 * at + 3));
}

test.concurrent('a photo is framed with the fingers and arrives as pixels; fonts come both ways', async () => {
  const owner = await openOwner();
  const { page, tap, back, waitForText, readDeviceFile, getCommands } = owner;
  await owner.openTile(bedside);
  await tap('Topic');
  await tap('Add 4');
  await pickPortrait(owner);
  const cdp = await page.context().newCDPSession(page);
  async function touch(...moves: number[][][]) {
    for (const [step, fingers] of moves.entries()) {
      const touchPoints = fingers.map(([x = 0, y = 0], id) => ({ x, y, id }));
      await cdp.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints });
    }
    await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  }
  await touch(...[40, 60, 80].map(apart => [-apart, apart].map(x => [195 + x, 400])));
  await touch(...[200, 300, 700].map(y => [[195, y]]));
  await owner.picture('clock-crop');
  await cropAndUpload(owner);
  const photoFile = await readDeviceFile(bedside, 'photo3');
  const pixels = photoFile.subarray(-2 * 240 * 240);
  const toRgb = (value: number) => [(value >> 11) * 8, ((value >> 5) & 63) * 4, (value & 31) * 8];
  expect(readCornerColors(240, 240, at => toRgb(pixels.readUInt16BE(2 * at)))).toEqual([red, green, red, green]);
  await back();
  await page.getByTestId('slot-photo').waitFor({ state: 'detached' });
  await owner.picture('clock-theme');
  await openPhotoControl(owner, 4, 'Replace photo', page.getByTestId('slot-photo'));
  await soon(async () => expect(await readShownColors(owner)).toEqual([red, green, red, green]));
  await owner.picture('clock-photo');
  await back();
  await openPhotoControl(owner, 1, 'Delete', page.getByRole('dialog'));
  await tap('Confirm');
  await owner.button('Add 1').waitFor();

  await tap('Upload');
  await page.frameLocator('[role=dialog] iframe').getByText('gif {"ip":"10.0.0.60"}').waitFor();
  await back();

  await page.getByTestId('font').nth(1).click();
  await tap('OK');
  await waitForText('Operation success');
  const font = await readDeviceFile(bedside, 'font6');
  expect([font.length > 0, await getCommands('font_all')]).toEqual([true, []]);
  await owner.phone({ lan: { devices: [] } });
  await page.getByTestId('font').first().click();
  await tap('OK');
  await waitForText(/in progress \([2-6]\/7\)$/);
  await owner.picture('clock-fonts');
  await soon(async () => expect((await readDeviceFile(bedside, 'font6')).equals(font)).toBe(false));
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(owner.errors).toEqual([]);
});

test.concurrent('a JPEG slot shows the photo that replaced its former one', async () => {
  const owner = await openOwner();
  await owner.openTile(photoClock);
  await owner.tap('Topic');
  const openSlot = async () => {
    await openPhotoControl(owner, 1, 'Replace photo', owner.page.getByTestId('slot-photo'));
    await owner.page.getByTestId('slot-photo').locator('img').waitFor({ state: 'attached' });
  };
  await owner.button('Photo 1').waitFor();
  const hasLoadedCodec = () => owner.hasLoaded('maxResolutionInMP');
  expect(await hasLoadedCodec()).toBe(false);
  await openSlot();
  expect(await hasLoadedCodec()).toBe(true);
  await pickPortrait(owner);
  await cropAndUpload(owner);
  const { width, height, data } = decode(await owner.readDeviceFile(photoClock, 'photo0'));
  expect([width, height]).toEqual([320, 240]);
  expect(readCornerColors(width, height, at => data.subarray(4 * at, 4 * at + 3))).toEqual([red, green, blue, yellow]);
  await owner.back();
  await owner.page.getByTestId('slot-photo').waitFor({ state: 'detached' });
  await openSlot();
  await soon(async () => expect(await readShownColors(owner)).toEqual([red, green, blue, yellow]));
  expect(owner.errors).toEqual([]);
});

test.concurrent("a power supply's clock display has the reduced screen", async () => {
  const { page, tap, ...desk } = await openOwner();
  await desk.openTile(displaySupply);
  await tap('Weather');
  await reads(page.getByTestId('weather-today'), 'aqi:');
  expect(await page.getByText(/Indoor|Night light/).count()).toBe(0);
  await desk.picture('clock-reduced');
  await tap('Alarm');
  await desk.waitForText('07:00');
  await desk.back();
  await desk.tapHeaderButton();
  await isOn(page.getByTestId('tm_unit-0'));
  await page.getByTestId('firmware-icon').click();
  await desk.waitForText('Upgrade completed');
  await desk.back();
  await page.getByTestId('to-supply').click();
  await page.getByTestId('weather-today').waitFor({ state: 'detached' });
  expect(desk.errors).toEqual([]);
});

test.concurrent('two owners pair their clocks, chat through an outage and a restart, and part', async () => {
  const anna = await openOwner();
  const ben = await openOwner({ account: 'second', beside: anna });
  const reopenChat = async ({ back, tap }: Owner) => {
    await back();
    await tap('Interact');
  };
  const sendMessage = async ({ fill, tap }: Owner, text: string) => {
    await fill('Message', text);
    await tap('Send');
  };
  /** The list is drawn from its end. */
  const waitForMessages = ({ page }: Owner, ...texts: string[]) =>
    soon(async () => expect((await page.getByTestId('received').allInnerTexts()).toReversed()).toEqual(texts));

  await anna.openTile(bedside);
  await anna.tap('Interact');
  await anna.fill('Please enter account', '13800138001');
  await anna.picture('clock-apply');
  await anna.tap('YES');
  await anna.waitForText(/^Already transferred to this account: \+86-13800138001/);
  await ben.openTile(friends);
  await ben.tap('Interact');
  await ben.waitForText(/Please operate on the device$/);
  await ben.device(friends, { pairing: 'accept' });
  for (const owner of [anna, ben]) await reopenChat(owner);

  await anna.fill('Message', 'Good "morning"');
  await anna.page.keyboard.press('Enter');
  await waitForMessages(ben, 'Good "morning"');
  // The next message needs no tap.
  await anna.page.keyboard.type('Well?');
  await soon(async () => expect(await anna.field('Message').inputValue()).toBe('Well?'));
  await waitForMessages(anna, 'Read');
  await ben.tap('Emoji');
  await ben.picture('clock-emoji');
  await ben.tap('Coffee');
  await anna.page.getByRole('img', { name: 'Coffee' }).waitFor();
  await waitForMessages(ben, 'Good "morning"', 'Read');
  await reopenChat(anna);
  await waitForMessages(anna, 'Read', '');

  await anna.clearLog();
  await anna.breakBroker(1);
  await soon(async () => {
    const subscriptions = (await anna.log()).filter(
      ({ kind, topic }) => kind === 'subscribe' && topic?.startsWith('Interaction'),
    );
    expect(new Set(subscriptions.map(({ topic }) => topic)).size).toBe(2);
  });
  await anna.tap('Quick replies');
  await anna.fill('Quick replies 3', 'On my way');
  await anna.tapTwice(anna.button('Send 3'));
  await waitForMessages(ben, 'Good "morning"', 'Read', 'On my way');
  await waitForMessages(anna, 'Read', '', 'Read');
  await anna.picture('clock-chat');

  await anna.page.reload();
  await anna.openTile(bedside);
  await anna.tap('Interact');
  await anna.tap('Quick replies');
  await soon(async () => expect(await anna.field('Quick replies 3').inputValue()).toBe('On my way'));
  await sendMessage(ben, 'See you');
  await waitForMessages(anna, 'Read', '', 'Read', 'See you');

  await ben.tap('Disconnect');
  await ben.tap('confirm');
  await ben.button('YES').waitFor();
  await reopenChat(anna);
  await anna.button('YES').waitFor();
  // The outage is a failed connection in the console.
  expect([...anna.errors, ...ben.errors].filter(error => !error.includes('WebSocket'))).toEqual([]);
});
