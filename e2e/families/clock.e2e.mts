/** Browser tests for weather clocks, including the chat between the owners of two clocks. */
import { decode, encode } from 'jpeg-js';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { type AppOptions, waitFor } from '../openApp.mts';
import { drag, openAppWithInput, waitForTextIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

const bedsideClock = 'A4:C1:38:00:00:0C';
const friendsClock = 'A4:C1:38:00:06:01';
const photoClock = 'A4:C1:38:00:06:02';
const supplyWithClock = 'A4:C1:38:00:02:53';

async function openAppAsOwner(options: AppOptions = {}) {
  const app = await openAppWithInput(options);
  const { page, url } = app;
  const fetchFromSandbox = async <T,>(path: string) => (await (await fetch(`${url}/sandbox/${path}`)).json()) as T;
  return {
    ...app,
    async openDevice(mac: string) {
      const { category } = (await app.getDevices()).find(device => device.mac === mac)!;
      if (options.account !== 'second') await page.getByRole('tab', { name: category, exact: true }).click();
      const tile = page.getByTestId(`tile-${mac}`);
      await page
        .getByTestId(/^tile-/)
        .first()
        .hover();
      await waitFor(async () => {
        if (!(await tile.count())) await page.mouse.wheel(0, 400);
        expect(await tile.count()).toBe(1);
      });
      await tile.click();
    },
    waitForText: (text: string | RegExp) =>
      page.getByText(text, { exact: true }).filter({ visible: true }).first().waitFor(),
    tapHeaderButton: () => page.getByTestId('header-button').last().click(),
    /** Whether any script that the app has loaded so far contains this word. */
    hasLoadedScriptContaining: (word: string) =>
      page.evaluate(async searchedWord => {
        const scripts = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'));
        const texts = await Promise.all(scripts.map(async ({ name }) => (await fetch(name)).text()));
        return texts.some(text => text.includes(searchedWord));
      }, word),
    /** Returns the parameters of each command with this method, without its time. */
    getCommandParams: async (method: string, mac = bedsideClock) =>
      (await app.getPublishedTexts(`APPWT${mac}`))
        .filter(text => text.startsWith(`{"method":"${method}"`))
        .map(text => text.replace(/^.*?"param":|,"time":\d+}$/g, '')),
    readDeviceFile: async (mac: string, name: string) =>
      Buffer.from((await fetchFromSandbox<Record<string, string>>(`device/${mac}/files`))[name] ?? '', 'base64'),
  };
}
type Owner = Awaited<ReturnType<typeof openAppAsOwner>>;

test.concurrent('the city, the time zone, the night light and the settings of a clock can be changed', async () => {
  const { page, tap, goBack, waitForText, getCommandParams, ...app } = await openAppAsOwner();
  const weatherQuery = page.waitForRequest(/getWeatherInfo3/, { timeout: 30_000 });
  await app.openDevice(bedsideClock);
  await waitForTextIn(page.getByTestId('weather-today'), 'aqi:');
  expect((await weatherQuery).headers()['content-type']).toBe('application/json');
  expect(await page.getByTestId('indoor-temp').innerText()).toMatch(/^\d+\.\d℃/);
  await app.saveScreenshot('clock');
  const initialForecast = await page.getByTestId('weather-days').innerText();

  // The list of cities is loaded only when the user starts to search.
  expect(await app.hasLoadedScriptContaining('Paulo')).toBe(false);
  await page.getByTestId('weather-city').click();
  await app.fill('Search region', ' ');
  expect(await app.hasLoadedScriptContaining('Paulo')).toBe(true);
  await page.getByTestId('city').first().hover();
  await page.mouse.wheel(0, 1e6);
  await waitForText('(Zimbabwe)');
  await app.fill('Search region', 'china');
  await waitForTextIn(page.getByTestId('city').first(), 'Nichinan');
  await app.fill('Search region', 'são paulo');
  await page.route(/getWeatherInfo3/, async route => {
    const response = await route.fetch();
    const body = (await response.text()).replace(/"info":"[^"]*"/g, '"info":"Thundershower"');
    await route.fulfill({ response, body });
  });
  await page.getByTestId('city').first().click();
  await waitForTextIn(page.getByTestId('weather-city'), 'SãoPaulo');
  await waitFor(async () => expect(await page.getByTestId('weather-days').innerText()).not.toBe(initialForecast));
  await page.getByTestId('weather-zone').click();
  await page.getByRole('radio', { name: 'UTC-3', exact: true }).click();
  await waitForTextIn(page.getByTestId('weather-zone'), 'UTC-3');
  await page.getByTestId('weather-today').hover();
  await page.mouse.wheel(300, 0);
  await page.getByTestId('weather-page-1').waitFor();
  await page.frameLocator('iframe').locator('text').first().waitFor();
  await app.saveScreenshot('clock-days');
  // Each text is complete, and on one line.
  const dayTexts = page.getByTestId('weather-days').getByText('Thundershower');
  expect(
    await dayTexts.evaluateAll(texts =>
      texts.map(text => text.clientHeight < 20 && text.scrollWidth <= text.clientWidth),
    ),
  ).toEqual(Array(6).fill(true));
  await page.getByRole('tab', { name: 'Weather 1' }).click();
  await page.getByTestId('weather-page-0').waitFor();

  // A report that arrives during a drag doesn't move the thumb.
  const report = { topic: `PROWT${bedsideClock}`, text: '{"method":"light","param":[0,0,0,32,60,5]}' };
  await drag(page.getByTestId('brightness'), 0.775, {
    async meanwhile() {
      await app.changeDevice(bedsideClock, { publish: report });
      await waitUntilOff(page.getByRole('switch', { name: 'Night light' }));
    },
  });
  await waitFor(async () => expect(await getCommandParams('lightlv')).toEqual([expect.stringMatching(/^(79|80|81)$/)]));

  await tap('Night light');
  await page.getByRole('radio', { name: 'Breath' }).click();
  await waitUntilOn(page.getByRole('radio', { name: 'Breath' }));
  expect(await getCommandParams('lightcolor')).toEqual([]);
  const { width } = (await page.getByTestId('wheel').boundingBox())!;
  await page.getByTestId('wheel').click({ position: { x: width / 2, y: width / 4 } });
  await waitFor(async () =>
    expect(await getCommandParams('lightcolor')).toEqual([expect.stringMatching(/^\[(89|90),(49|50),/)]),
  );
  await app.saveScreenshot('clock-light');
  await goBack();

  await app.tapHeaderButton();
  await waitUntilOn(page.getByTestId('tm_unit-0'));
  await page.getByTestId('tm_unit-1').click();
  await waitUntilOn(page.getByTestId('tm_unit-1'));
  await page.getByTestId('start_sleep').click();
  await page.getByRole('radio', { name: '21:00' }).click();
  await waitForTextIn(page.getByTestId('start_sleep'), '21:00');
  await page.getByTestId('name').click();
  await app.fill('Device name:', 'Bedside');
  await tap('Confirm');
  await waitForTextIn(page.getByTestId('name'), 'Bedside');
  await app.saveScreenshot('clock-settings');
  await page.getByTestId('firmware-icon').click();
  await waitForText('Upgrade completed');
  await goBack();
  await waitForTextIn(page.getByTestId('indoor-temp'), '℉');
  expect(app.errors).toEqual([]);
});

test.concurrent.for([
  { language: 'en', width: 390, info: 'Moderate to heavy rain', wdir: 'NNW' },
  { language: 'zh', width: 320, info: '雷阵雨伴有冰雹', wdir: '无持续风向' },
] as const)(
  'the controls of a clock stay in place when the forecast arrives late ($language, $width pixels)',
  async ({ info, wdir, ...options }) => {
    const { page, ...app } = await openAppAsOwner(options);
    let sendForecast = () => {};
    const isForecastAllowed = new Promise<void>(resolve => (sendForecast = resolve));
    await page.route(/getWeatherInfo3/, async route => {
      const response = await route.fetch();
      const body = (await response.text())
        .replace(/"info":"[^"]*"/g, `"info":"${info}"`)
        .replace(/"wdir":"[^"]*"/g, `"wdir":"${wdir}"`);
      await isForecastAllowed;
      await route.fulfill({ response, body });
    });
    await app.openDevice(bedsideClock);
    await waitForTextIn(page.getByTestId('indoor-temp'), '℃');
    const getTop = async () => (await page.getByTestId('brightness').boundingBox())!.y;
    const top = await getTop();
    sendForecast();
    await waitForTextIn(page.getByTestId('weather-days'), info);
    expect(await getTop()).toBe(top);
  },
);

test.concurrent('an alarm can be edited, and a focus period can be paused, continued and ended', async () => {
  const { page, tap, goBack, waitForText, getCommandParams, ...app } = await openAppAsOwner();
  await app.openDevice(bedsideClock);
  await tap('Alarm');
  await page.getByText('13:30').click();
  await page.getByRole('slider', { name: 'Hour' }).getByText('14', { exact: true }).click();
  await waitFor(async () =>
    expect(await page.getByRole('slider', { name: 'Hour' }).getAttribute('aria-valuenow')).toBe('14'),
  );
  await app.fill('Label', 'Tea');
  await tap('Repeat');
  for (const name of ['SUN', 'SAT']) await page.getByRole('checkbox', { name }).click();
  await app.tapHeaderButton();
  await page.getByRole('button', { name: 'Repeat SAT SUN' }).waitFor();
  await page.getByRole('button', { name: /^Ring/ }).click();
  await page.getByRole('radio', { name: 'My Soul' }).click();
  await app.tapHeaderButton();
  await page.getByRole('radio', { name: 'Three times' }).click();
  await app.saveScreenshot('clock-alarm');
  await tap('Save');
  await waitUntilOn(page.getByRole('switch', { name: '14:30' }));
  expect(await getCommandParams('alarmset')).toEqual(['["Tea",14,30,65,1,5,1],"index":3']);
  await app.saveScreenshot('clock-alarms');
  await goBack();

  await tap('Tomato');
  await page.getByText('Piano practice').click();
  // Swipe on the slider while the text field with the same value still has the focus.
  await app.field('Focus').click();
  await app.swipe(page.getByRole('slider', { name: 'Focus' }), 60, 5);
  await waitFor(async () => expect(Number(await app.field('Focus').inputValue())).toBeGreaterThan(60));
  await app.fill('Focus', '20');
  await app.saveScreenshot('clock-plan');
  await tap('Confirm');
  const plan = page.getByTestId('plan').nth(2);
  await waitForTextIn(plan, '20 Minute');
  await app.saveScreenshot('clock-plans');
  await plan.getByText('Start').click();
  await waitForText(/^19:5\d$/);
  await app.moveClock({ minutes: 13 });
  await tap('Pause');
  await tap('Continue');
  await waitForText(/^0[67]:\d\d$/);
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await app.saveScreenshot('clock-focus');
  await app.changeDevice(bedsideClock, { endPeriod: true });
  await waitForText('At rest');
  await tap('Stop');
  await tap('Skip rest');
  await waitForTextIn(plan, 'Completed: 1');
  expect(app.errors).toEqual([]);
});

const [red, green, blue, yellow] = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [255, 255, 0],
];

/**
 * Creates a portrait photo of 600 × 800 pixels: red and green in the upper half, blue and yellow in the lower half.
 * Like the photos of most cameras, it is stored in landscape format, and its EXIF data contain the rotation.
 */
function createTestPhoto() {
  const [width, height] = [800, 600];
  const data = Buffer.alloc(4 * width * height);
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const isLeft = x < width / 2;
      const upperColor = isLeft ? green : yellow;
      const lowerColor = isLeft ? red : blue;
      data.set(y < height / 2 ? upperColor : lowerColor, 4 * (y * width + x));
    }
  const exifTurnedRight = '4578696600004d4d002a00000008000101120003000000010006000000000000';
  const pixels = { width, height, data, exifBuffer: Buffer.from(exifTurnedRight, 'hex') };
  return { name: 'portrait.jpg', mimeType: 'image/jpeg', buffer: encode(pixels, 95).data };
}

/** Returns the colors near the four corners. Each color channel is rounded to 0 or 255. */
const readCornerColors = (width: number, height: number, getPixel: (at: number) => Iterable<number>) =>
  [10, height - 10].flatMap(y =>
    [10, width - 10].map(x => Array.from(getPixel(y * width + x), channel => (channel > 127 ? 255 : 0))),
  );

async function pickTestPhoto({ page, tap }: Owner) {
  const fileChooser = page.waitForEvent('filechooser');
  await tap('Select photos from album');
  await (await fileChooser).setFiles(createTestPhoto());
  await page.getByTestId('crop-stage').locator('img').waitFor({ state: 'attached' });
  // Wait until the screen no longer moves. Touches that are sent over `cdp` don't wait for that.
  await page.getByTestId('crop-stage').click({ trial: true });
}

async function cropAndUpload({ tap, waitForText, tapHeaderButton }: Owner) {
  await tap('Crop');
  await waitForText(/^Crop result/);
  await tapHeaderButton();
  await waitForText('Upload successful');
}

/**
 * Selects a photo, taps one of its buttons and waits for the element that opens. Repeats this if necessary, because
 * every report about the album clears the selection.
 */
const tapPhotoButton = ({ button }: Owner, slot: number, buttonName: string, openedElement: Locator) =>
  waitFor(async () => {
    if (await button(`Photo ${slot}`).count()) await button(`Photo ${slot}`).click();
    if (!(await openedElement.count())) await button(`${buttonName} ${slot}`).click({ timeout: 5000 });
    await openedElement.waitFor({ timeout: 3000 });
  });

/** Reads the corners of the photo on the screen of its slot. */
async function readDisplayedColors({ page }: Owner) {
  const { width, height, data } = decode(await page.getByTestId('slot-photo').screenshot({ type: 'jpeg' }));
  return readCornerColors(width, height, at => data.subarray(4 * at, 4 * at + 3));
}

test.concurrent('a cropped photo arrives as raw pixels, and fonts transfer with and without the LAN', async () => {
  const owner = await openAppAsOwner();
  const { page, tap, goBack, waitForText, readDeviceFile, getCommandParams } = owner;
  await owner.openDevice(bedsideClock);
  await tap('Topic');
  await tap('Add 4');
  await pickTestPhoto(owner);
  const cdp = await page.context().newCDPSession(page);
  /** Moves one or more fingers over the screen. `steps` contains the positions of all fingers at each step. */
  async function performGesture(steps: { x: number; y: number }[][]) {
    for (const [step, positions] of steps.entries()) {
      const touchPoints = positions.map(({ x, y }, id) => ({ x, y, id }));
      await cdp.send('Input.dispatchTouchEvent', { type: step ? 'touchMove' : 'touchStart', touchPoints });
    }
    await cdp.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  }
  // Enlarge the photo with two fingers that move apart. Then move it down, so that only its upper half is visible.
  await performGesture(
    [40, 60, 80].map(distance => [
      { x: 195 - distance, y: 400 },
      { x: 195 + distance, y: 400 },
    ]),
  );
  await performGesture([200, 300, 700].map(y => [{ x: 195, y }]));
  await owner.saveScreenshot('clock-crop');
  await cropAndUpload(owner);
  const photoFile = await readDeviceFile(bedsideClock, 'photo3');
  const pixels = photoFile.subarray(-2 * 240 * 240);
  const toRgb = (value: number) => [(value >> 11) * 8, ((value >> 5) & 63) * 4, (value & 31) * 8];
  expect(readCornerColors(240, 240, at => toRgb(pixels.readUInt16BE(2 * at)))).toEqual([red, green, red, green]);
  await goBack();
  await page.getByTestId('slot-photo').waitFor({ state: 'detached' });
  await owner.saveScreenshot('clock-theme');
  await tapPhotoButton(owner, 4, 'Replace photo', page.getByTestId('slot-photo'));
  await waitFor(async () => expect(await readDisplayedColors(owner)).toEqual([red, green, red, green]));
  await owner.saveScreenshot('clock-photo');
  await goBack();
  await tapPhotoButton(owner, 1, 'Delete', page.getByRole('dialog'));
  await tap('Confirm');
  await owner.button('Add 1').waitFor();

  await tap('Upload');
  await page.frameLocator('[role=dialog] iframe').getByText('gif {"ip":"10.0.0.60"}').waitFor();
  await goBack();

  await page.getByTestId('font').nth(1).click();
  await tap('OK');
  await waitForText('Operation success');
  const font = await readDeviceFile(bedsideClock, 'font6');
  expect([font.length > 0, await getCommandParams('font_all')]).toEqual([true, []]);
  await owner.changePhone({ lan: { devices: [] } });
  await page.getByTestId('font').first().click();
  await tap('OK');
  await waitForText(/in progress \([2-6]\/7\)$/);
  await owner.saveScreenshot('clock-fonts');
  await waitFor(async () => expect((await readDeviceFile(bedsideClock, 'font6')).equals(font)).toBe(false));
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(owner.errors).toEqual([]);
});

test.concurrent('a slot of a clock that stores JPEG files shows the new photo after an upload', async () => {
  const owner = await openAppAsOwner();
  await owner.openDevice(photoClock);
  await owner.tap('Topic');
  const openSlot = async () => {
    await tapPhotoButton(owner, 1, 'Replace photo', owner.page.getByTestId('slot-photo'));
    await owner.page.getByTestId('slot-photo').locator('img').waitFor({ state: 'attached' });
  };
  await owner.button('Photo 1').waitFor();
  const hasLoadedCodec = () => owner.hasLoadedScriptContaining('maxResolutionInMP');
  expect(await hasLoadedCodec()).toBe(false);
  await openSlot();
  expect(await hasLoadedCodec()).toBe(true);
  await pickTestPhoto(owner);
  await cropAndUpload(owner);
  const { width, height, data } = decode(await owner.readDeviceFile(photoClock, 'photo0'));
  expect([width, height]).toEqual([320, 240]);
  expect(readCornerColors(width, height, at => data.subarray(4 * at, 4 * at + 3))).toEqual([red, green, blue, yellow]);
  await owner.goBack();
  await owner.page.getByTestId('slot-photo').waitFor({ state: 'detached' });
  await openSlot();
  await waitFor(async () => expect(await readDisplayedColors(owner)).toEqual([red, green, blue, yellow]));
  expect(owner.errors).toEqual([]);
});

test.concurrent("the screen of a power supply's clock display has no indoor climate and no night light", async () => {
  const { page, tap, ...app } = await openAppAsOwner();
  await app.openDevice(supplyWithClock);
  await tap('Weather');
  await waitForTextIn(page.getByTestId('weather-today'), 'aqi:');
  expect(await page.getByText(/Indoor|Night light/).count()).toBe(0);
  await app.saveScreenshot('clock-reduced');
  await tap('Alarm');
  await app.waitForText('07:00');
  await app.goBack();
  await app.tapHeaderButton();
  await waitUntilOn(page.getByTestId('tm_unit-0'));
  await page.getByTestId('firmware-icon').click();
  await app.waitForText('Upgrade completed');
  await app.goBack();
  await page.getByTestId('to-supply').click();
  await page.getByTestId('weather-today').waitFor({ state: 'detached' });
  expect(app.errors).toEqual([]);
});

test.concurrent('two owners can pair their clocks, chat before and after a reconnect, and end the pairing', async () => {
  const anna = await openAppAsOwner();
  const ben = await openAppAsOwner({ account: 'second', sandboxOf: anna });
  const reopenChat = async ({ goBack, tap }: Owner) => {
    await goBack();
    await tap('Interact');
  };
  const sendMessage = async ({ fill, tap }: Owner, text: string) => {
    await fill('Message', text);
    await tap('Send');
  };
  /** In the DOM, the newest message comes first. */
  const waitForMessages = ({ page }: Owner, ...texts: string[]) =>
    waitFor(async () => expect((await page.getByTestId('received').allInnerTexts()).toReversed()).toEqual(texts));

  await anna.openDevice(bedsideClock);
  await anna.tap('Interact');
  await anna.fill('Please enter account', '13800138001');
  await anna.saveScreenshot('clock-apply');
  await anna.tap('YES');
  await anna.waitForText(/^Already transferred to this account: \+86-13800138001/);
  await ben.openDevice(friendsClock);
  await ben.tap('Interact');
  await ben.waitForText(/Please operate on the device$/);
  await ben.changeDevice(friendsClock, { pairing: 'accept' });

  await anna.fill('Message', 'Good "morning"');
  await anna.page.keyboard.press('Enter');
  await waitForMessages(ben, 'Good "morning"');
  // The field still has the focus, so the user can type the next message at once.
  await anna.page.keyboard.type('Well?');
  await waitFor(async () => expect(await anna.field('Message').inputValue()).toBe('Well?'));
  await waitForMessages(anna, 'Read');
  await ben.tap('Emoji');
  await ben.saveScreenshot('clock-emoji');
  await ben.tap('Coffee');
  await anna.page.getByRole('img', { name: 'Coffee' }).waitFor();
  await waitForMessages(ben, 'Good "morning"', 'Read');
  await reopenChat(anna);
  await waitForMessages(anna, 'Read', '');

  await anna.clearLog();
  await anna.stopBrokerFor(1);
  await waitFor(async () => {
    const subscriptions = (await anna.getLog()).filter(
      ({ kind, topic }) => kind === 'subscribe' && topic?.startsWith('Interaction'),
    );
    expect(new Set(subscriptions.map(({ topic }) => topic)).size).toBe(2);
  });
  await anna.tap('Quick replies');
  await anna.fill('Quick replies 3', 'On my way');
  await anna.tapTwice(anna.button('Send 3'));
  await waitForMessages(ben, 'Good "morning"', 'Read', 'On my way');
  await waitForMessages(anna, 'Read', '', 'Read');
  await anna.saveScreenshot('clock-chat');

  await anna.page.reload();
  await anna.openDevice(bedsideClock);
  await anna.tap('Interact');
  await anna.tap('Quick replies');
  await waitFor(async () => expect(await anna.field('Quick replies 3').inputValue()).toBe('On my way'));
  await sendMessage(ben, 'See you');
  await waitForMessages(anna, 'Read', '', 'Read', 'See you');

  await ben.tap('Disconnect');
  await ben.tap('confirm');
  for (const owner of [anna, ben]) await owner.button('YES').waitFor();
  // The browser logs an error when the connection to the broker fails.
  expect([...anna.errors, ...ben.errors].filter(error => !error.includes('WebSocket'))).toEqual([]);
});
