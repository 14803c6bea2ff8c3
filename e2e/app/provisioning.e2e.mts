/** Browser tests of adding a device by Touch, hotspot and Bluetooth, with a wrong and with the right Wi-Fi password. */
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput, waitForValueIn, waitUntilOff, waitUntilOn } from '../openAppWithInput.mts';

const wrongPassword = 'not "it" 错';
const rightPassword = 'sé"cr\\et 密码&+';
/** The timeout for steps that wait for a new device, in ms. */
const longTimeout = { timeout: 60_000 };

async function openList() {
  const app = await openAppWithInput();
  const { page } = app;
  await app.changePhone({ wifi: { password: rightPassword } });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  return {
    ...app,
    async chooseMethod(method: string) {
      await page.getByTestId('add-device').click();
      await page.getByTestId(`way-${method}`).click();
    },
    async confirmBlinkingLight() {
      await page.getByRole('checkbox').click();
      await app.tap('Next');
    },
    async enterPassword(password: string) {
      await waitFor(async () => expect(await app.field('WIFI:').inputValue()).toBe('Home'));
      await app.fill('PASSWORD:', password);
      await app.tap('Next step');
    },
    async enterNameAndStart(name: string, newCategory?: string) {
      await app.fill('Custom device name', name);
      if (newCategory) {
        await page.getByTestId('category').click();
        await app.tap('Add new classification');
        await app.fill('Please enter the name of the device category', newCategory);
        await app.tap('Confirm');
        await page.getByRole('radio', { name: newCategory }).click();
      }
      await page.getByTestId('start').click();
    },
    waitUntilPhoneIsReleased: () =>
      waitFor(async () => {
        const released = { ssid: 'Home', bound: false, ports: [], links: [], keepsDisplayOn: false };
        expect(await app.getPhoneUsage()).toMatchObject(released);
      }),
    async testRelay(mac: string, name: string) {
      const tile = page.getByTestId(`tile-${mac}`);
      await tile.getByText(name, { exact: true }).waitFor();
      const relay = tile.getByRole('switch');
      await relay.waitFor(longTimeout);
      // Until a relay has reported its state, its tile shows "on". A new relay is off.
      await waitUntilOff(relay);
      await relay.click();
      await waitUntilOn(relay);
    },
    /** Returns the passwords that appear where others could read them, and all errors of the browser page. */
    async findLeaksAndErrors() {
      const spellings = [wrongPassword, rightPassword].flatMap(password => [
        password,
        JSON.stringify(password).slice(1, -1),
      ]);
      const secrets = [...spellings, ...spellings.map(encodeURIComponent)];
      await app.expectNotExposed(...secrets);
      const readableLogEntries = (await app.getLog()).filter(
        ({ kind }) => !['burst', 'http', 'bluetooth'].includes(kind),
      );
      const readableTexts = [
        await page.locator('body').innerText(),
        ...readableLogEntries.flatMap(entry => Object.values(entry)),
      ];
      return [...secrets.filter(secret => readableTexts.join('\n').includes(secret)), ...app.errors];
    },
  };
}

test.concurrent('by Touch: with a wrong password, the search for the device times out', async () => {
  const app = await openList();
  await app.chooseMethod('touch');
  await app.confirmBlinkingLight();
  await app.enterPassword(wrongPassword);
  await app.enterNameAndStart('Porch');
  await app.page.getByText('Connection timed out').waitFor({ timeout: 90_000 });
  await app.waitUntilPhoneIsReleased();
  expect(await app.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('by Touch: two devices can be added to a new category, and the app remembers the password', async () => {
  const app = await openList();
  const { page } = app;
  await app.chooseMethod('touch');
  await app.confirmBlinkingLight();
  await page.getByRole('checkbox', { name: 'Remember' }).click();
  await app.enterPassword(rightPassword);
  await app.enterNameAndStart('Porch \\ 灯', 'The "yard"');
  await app.button('Continue to add').click(longTimeout);
  await app.enterNameAndStart('Gate');
  await app.button('Back to home page').click(longTimeout);
  await app.testRelay('A4:C1:38:00:06:A1', 'Porch \\ 灯');
  await app.testRelay('A4:C1:38:06:01:A1', 'Gate');
  expect(await page.getByTestId(/^tile-/).count()).toBe(2);
  await app.waitUntilPhoneIsReleased();

  await page.reload();
  await app.chooseMethod('touch');
  await app.confirmBlinkingLight();
  await waitFor(async () => expect(await app.field('PASSWORD:').inputValue()).toBe(rightPassword));
  expect(await app.findLeaksAndErrors()).toEqual([]);
});

test.concurrent.for(['android', 'oldAndroid', 'iphone'])(
  'through the hotspot, on %s: a device can be added after a try with a wrong password',
  async system => {
    const app = await openList();
    const { page } = app;
    const joinHotspotManually = async () => {
      if (system !== 'oldAndroid') return;
      await app.tap('copy pwd');
      await app.waitForToast('copy success');
      await app.changePhone({ ssid: 'RavidoriVuzered' });
    };
    await app.changePhone({ system });
    await app.chooseMethod('hotspot');
    await app.tap('Next');
    await app.confirmBlinkingLight();
    await app.enterPassword(wrongPassword);
    await app.enterNameAndStart('Pump');
    await joinHotspotManually();
    await page.getByText('Failed pairing please confirm that the WIFI password is correct').waitFor();
    await app.tap('OK');
    await waitForValueIn(app.field('PASSWORD:'), wrongPassword);
    if (system === 'oldAndroid') await app.changePhone({ ssid: 'Home' });
    await app.waitUntilPhoneIsReleased();

    await app.enterPassword(rightPassword);
    await waitForValueIn(app.field('Custom device name'), 'Pump');
    await app.enterNameAndStart('Pump', 'Pond');
    await joinHotspotManually();
    await page.getByTestId('hotspot-progress').waitFor();
    await app.button('Back to home page').click(longTimeout);
    await app.waitUntilPhoneIsReleased();
    await app.testRelay('A4:C1:38:00:06:A2', 'Pump');
    expect(await app.findLeaksAndErrors()).toEqual([]);
  },
);

test.concurrent('through the hotspot, on an iPhone that hides network names: a device is added as soon as the user has allowed access to the local network', async () => {
  const app = await openList();
  const { page } = app;
  await app.changePhone({ system: 'iphone', wifi: { hidden: true, localNetwork: false } });
  await app.chooseMethod('hotspot');
  await app.tap('Next');
  await app.confirmBlinkingLight();
  await app.tap('Cancel');
  await app.fill('WIFI:', 'Home');
  await app.fill('PASSWORD:', rightPassword);
  await app.tap('Next step');
  await app.enterNameAndStart('Pump');
  await waitFor(async () => {
    const exchanges = (await app.getLog()).filter(({ url }) => url?.startsWith('http://192.168.0.1/config'));
    expect(exchanges.length).toBeGreaterThan(1);
  });
  await app.changePhone({ wifi: { localNetwork: true } });
  await page.getByTestId('hotspot-progress').waitFor();
  await app.button('Back to home page').click(longTimeout);
  await app.waitUntilPhoneIsReleased();
  await app.testRelay('A4:C1:38:00:06:A2', 'Pump');
  expect(await app.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('over Bluetooth: a device can be added after the module has refused the data, and after it has not come online', async () => {
  const app = await openList();
  const { page } = app;
  const waitForProgress = (mark: string, text: string) =>
    page.getByTestId(`progress-${mark}`).getByText(text).waitFor(longTimeout);
  const chooseModule = async (...speakersBefore: string[]) => {
    await app.chooseMethod('bluetooth');
    await page.getByRole('radio', { name: 'List' }).click();
    // A tap on a module ends the search, so first wait until the list contains all modules.
    for (const name of ['velmorax-5c', ...speakersBefore]) await app.button(name).waitFor();
    for (const name of speakersBefore) {
      await app.tap(name);
      await app.button('Next track').waitFor(longTimeout);
      await app.goBack();
      await app.waitUntilPhoneIsReleased();
    }
    await app.tap('velmorax-5c');
  };
  await app.changePhone({ bluetooth: { recv: 0 } });
  await chooseModule();
  await app.enterPassword(wrongPassword);
  await app.enterNameAndStart('Lost');
  await waitForProgress('F', '1.Wi-Fi information sent to device');
  await app.changePhone({ bluetooth: { recv: 1 } });
  await app.goBack();
  await app.enterPassword(wrongPassword);
  await waitForValueIn(app.field('Custom device name'), 'Lost');
  await page.getByTestId('start').click();
  await waitForProgress('F', '3.Device network connection');
  await app.tap('Back to home page');
  await app.waitUntilPhoneIsReleased();

  // First connects to two speakers, because the app uses the same Bluetooth client for new modules and JSON speakers.
  await chooseModule('Velmorax-App-12', 'Velmorax-App-26');
  await app.enterPassword(rightPassword);
  await app.enterNameAndStart("Tom's lamp", "Tom's room");
  await waitForProgress('S', '3.Device network connection');
  await app.tap('Back to home page');
  await app.waitUntilPhoneIsReleased();
  await app.testRelay('A4:C1:38:06:01:5C', "Tom's lamp");
  expect(await app.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('the screens that no button opens work when their route is opened', async () => {
  const app = await openList();
  const { page } = app;
  await app.openRoute('FirstPageTouchLanYaPeiZhiScreen', {});
  await app.tap('Next');
  await page.getByText('Nearby Bluetooth devices').waitFor();

  await app.openRoute('ScannerScreen', {});
  await page.getByTestId('viewfinder').waitFor();
  await app.changePhone({ code: 'A4:C1:38:00:06:A1' });
  await page.getByText('{"type":"qr","data":"A4:C1:38:00:06:A1"}').waitFor();
  await app.tap('OK');

  await app.openRoute('LianJieDiErBuBarCodeScreen', {});
  await app.enterNameAndStart('Read');
  await app.tap('OK');
  await app.tap('Back to home page');

  await app.openRoute('TianJiaSheBeiIndexScreen', {});
  await page.getByTestId('way-touch').waitFor();
  const registered = (await app.getLog()).find(({ path }) => path?.endsWith('/createUserDevice'));
  /** The id of the category that contains the new device. */
  const fenLeiNumber = /"(.*?)"/.exec(registered!.text!)![1];
  await app.openRoute('IosApScreenSecond', {
    fenLeiNumber,
    macAddress: 'A4:C1:38:00:06:A2',
    nickName: 'Late',
    wifiSSID: 'Home',
  });
  await app.tap('Start Connecting');
  await page.getByTestId('way-touch').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await app.waitUntilPhoneIsReleased();
  expect(app.errors).toEqual([]);
});
