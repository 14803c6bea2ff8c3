/** Browser tests of adding a device by Touch, hotspot and Bluetooth, with a wrong and with the right Wi-Fi password. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { holds, isOn, openPerson } from '../person.mts';

const wrongPassword = 'not "it" 错';
const rightPassword = 'sé"cr\\et 密码&+';
/** The timeout for steps that wait for a new device, in ms. */
const longTimeout = { timeout: 60_000 };

async function openList() {
  const person = await openPerson();
  const { page } = person;
  await person.phone({ wifi: { password: rightPassword } });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  return {
    ...person,
    async chooseMethod(method: string) {
      await page.getByTestId('add-device').click();
      await page.getByTestId(`way-${method}`).click();
    },
    async confirmBlinkingLight() {
      await page.getByRole('checkbox').click();
      await person.tap('Next');
    },
    async enterPassword(password: string) {
      await soon(async () => expect(await person.field('WIFI:').inputValue()).toBe('Home'));
      await person.fill('PASSWORD:', password);
      await person.tap('Next step');
    },
    async enterNameAndStart(name: string, newCategory?: string) {
      await person.fill('Custom device name', name);
      if (newCategory) {
        await page.getByTestId('category').click();
        await person.tap('Add new classification');
        await person.fill('Please enter the name of the device category', newCategory);
        await person.tap('Confirm');
        await page.getByRole('radio', { name: newCategory }).click();
      }
      await page.getByTestId('start').click();
    },
    waitUntilPhoneIsReleased: () =>
      soon(async () => {
        const released = { ssid: 'Home', bound: false, ports: [], links: [], keepsDisplayOn: false };
        expect(await person.phoneHolds()).toMatchObject(released);
      }),
    async testRelay(mac: string, name: string) {
      const tile = page.getByTestId(`tile-${mac}`);
      await tile.getByText(name, { exact: true }).waitFor();
      const relay = tile.getByRole('switch');
      await relay.waitFor(longTimeout);
      // Until a relay has reported its state, its tile shows "on". A new relay is off.
      await isOn(relay, false);
      await relay.click();
      await isOn(relay);
    },
    /** Returns the passwords that appear where others could read them, and all errors of the browser page. */
    async findLeaksAndErrors() {
      const spellings = [wrongPassword, rightPassword].flatMap(password => [
        password,
        JSON.stringify(password).slice(1, -1),
      ]);
      const secrets = [...spellings, ...spellings.map(encodeURIComponent)];
      await person.keepsSecret(...secrets);
      const readableLogEntries = (await person.log()).filter(
        ({ kind }) => !['burst', 'http', 'bluetooth'].includes(kind),
      );
      const readableTexts = [
        await page.locator('body').innerText(),
        ...readableLogEntries.flatMap(entry => Object.values(entry)),
      ];
      return [...secrets.filter(secret => readableTexts.join('\n').includes(secret)), ...person.errors];
    },
  };
}

test.concurrent('by Touch: with a wrong password, the search for the device times out', async () => {
  const person = await openList();
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await person.enterPassword(wrongPassword);
  await person.enterNameAndStart('Porch');
  await person.page.getByText('Connection timed out').waitFor({ timeout: 90_000 });
  await person.waitUntilPhoneIsReleased();
  expect(await person.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('by Touch: two devices can be added to a new category, and the app remembers the password', async () => {
  const person = await openList();
  const { page } = person;
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await page.getByRole('checkbox', { name: 'Remember' }).click();
  await person.enterPassword(rightPassword);
  await person.enterNameAndStart('Porch \\ 灯', 'The "yard"');
  await person.button('Continue to add').click(longTimeout);
  await person.enterNameAndStart('Gate');
  await person.button('Back to home page').click(longTimeout);
  await person.testRelay('A4:C1:38:00:06:A1', 'Porch \\ 灯');
  await person.testRelay('A4:C1:38:06:01:A1', 'Gate');
  expect(await page.getByTestId(/^tile-/).count()).toBe(2);
  await person.waitUntilPhoneIsReleased();

  await page.reload();
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await soon(async () => expect(await person.field('PASSWORD:').inputValue()).toBe(rightPassword));
  expect(await person.findLeaksAndErrors()).toEqual([]);
});

test.concurrent.for(['android', 'oldAndroid', 'iphone'])(
  'through the hotspot, on %s: a device can be added after a try with a wrong password',
  async system => {
    const person = await openList();
    const { page } = person;
    const joinHotspotManually = async () => {
      if (system !== 'oldAndroid') return;
      await person.tap('copy pwd');
      await person.toast('copy success');
      await person.phone({ ssid: 'RavidoriVuzered' });
    };
    await person.phone({ system });
    await person.chooseMethod('hotspot');
    await person.tap('Next');
    await person.confirmBlinkingLight();
    await person.enterPassword(wrongPassword);
    await person.enterNameAndStart('Pump');
    await joinHotspotManually();
    await page.getByText('Failed pairing please confirm that the WIFI password is correct').waitFor();
    await person.tap('OK');
    await holds(person.field('PASSWORD:'), wrongPassword);
    if (system === 'oldAndroid') await person.phone({ ssid: 'Home' });
    await person.waitUntilPhoneIsReleased();

    await person.enterPassword(rightPassword);
    await holds(person.field('Custom device name'), 'Pump');
    await person.enterNameAndStart('Pump', 'Pond');
    await joinHotspotManually();
    await page.getByTestId('hotspot-progress').waitFor();
    await person.button('Back to home page').click(longTimeout);
    await person.waitUntilPhoneIsReleased();
    await person.testRelay('A4:C1:38:00:06:A2', 'Pump');
    expect(await person.findLeaksAndErrors()).toEqual([]);
  },
);

test.concurrent('through the hotspot, on an iPhone that hides network names: a device is added as soon as the user has allowed access to the local network', async () => {
  const person = await openList();
  const { page } = person;
  await person.phone({ system: 'iphone', wifi: { hidden: true, localNetwork: false } });
  await person.chooseMethod('hotspot');
  await person.tap('Next');
  await person.confirmBlinkingLight();
  await person.tap('Cancel');
  await person.fill('WIFI:', 'Home');
  await person.fill('PASSWORD:', rightPassword);
  await person.tap('Next step');
  await person.enterNameAndStart('Pump');
  await soon(async () => {
    const exchanges = (await person.log()).filter(({ url }) => url?.startsWith('http://192.168.0.1/config'));
    expect(exchanges.length).toBeGreaterThan(1);
  });
  await person.phone({ wifi: { localNetwork: true } });
  await page.getByTestId('hotspot-progress').waitFor();
  await person.button('Back to home page').click(longTimeout);
  await person.waitUntilPhoneIsReleased();
  await person.testRelay('A4:C1:38:00:06:A2', 'Pump');
  expect(await person.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('over Bluetooth: a device can be added after the module has refused the data, and after it has not come online', async () => {
  const person = await openList();
  const { page } = person;
  const waitForProgress = (mark: string, text: string) =>
    page.getByTestId(`progress-${mark}`).getByText(text).waitFor(longTimeout);
  const chooseModule = async (...speakersBefore: string[]) => {
    await person.chooseMethod('bluetooth');
    await page.getByRole('radio', { name: 'List' }).click();
    // A tap on a module ends the search, so first wait until the list contains all modules.
    for (const name of ['velmorax-5c', ...speakersBefore]) await person.button(name).waitFor();
    for (const name of speakersBefore) {
      await person.tap(name);
      await person.button('Next track').waitFor(longTimeout);
      await person.back();
      await person.waitUntilPhoneIsReleased();
    }
    await person.tap('velmorax-5c');
  };
  await person.phone({ bluetooth: { recv: 0 } });
  await chooseModule();
  await person.enterPassword(wrongPassword);
  await person.enterNameAndStart('Lost');
  await waitForProgress('F', '1.Wi-Fi information sent to device');
  await person.phone({ bluetooth: { recv: 1 } });
  await person.back();
  await person.enterPassword(wrongPassword);
  await holds(person.field('Custom device name'), 'Lost');
  await page.getByTestId('start').click();
  await waitForProgress('F', '3.Device network connection');
  await person.tap('Back to home page');
  await person.waitUntilPhoneIsReleased();

  // First connects to two speakers, because the app uses the same Bluetooth client for new modules and JSON speakers.
  await chooseModule('Velmorax-App-12', 'Velmorax-App-26');
  await person.enterPassword(rightPassword);
  await person.enterNameAndStart("Tom's lamp", "Tom's room");
  await waitForProgress('S', '3.Device network connection');
  await person.tap('Back to home page');
  await person.waitUntilPhoneIsReleased();
  await person.testRelay('A4:C1:38:06:01:5C', "Tom's lamp");
  expect(await person.findLeaksAndErrors()).toEqual([]);
});

test.concurrent('the screens that no button opens work when their route is opened', async () => {
  const person = await openList();
  const { page } = person;
  await person.open('FirstPageTouchLanYaPeiZhiScreen', {});
  await person.tap('Next');
  await page.getByText('Nearby Bluetooth devices').waitFor();

  await person.open('ScannerScreen', {});
  await page.getByTestId('viewfinder').waitFor();
  await person.phone({ code: 'A4:C1:38:00:06:A1' });
  await page.getByText('{"type":"qr","data":"A4:C1:38:00:06:A1"}').waitFor();
  await person.tap('OK');

  await person.open('LianJieDiErBuBarCodeScreen', {});
  await person.enterNameAndStart('Read');
  await person.tap('OK');
  await person.tap('Back to home page');

  await person.open('TianJiaSheBeiIndexScreen', {});
  await page.getByTestId('way-touch').waitFor();
  const registered = (await person.log()).find(({ path }) => path?.endsWith('/createUserDevice'));
  /** The id of the category that contains the new device. */
  const fenLeiNumber = /"(.*?)"/.exec(registered!.text!)![1];
  await person.open('IosApScreenSecond', {
    fenLeiNumber,
    macAddress: 'A4:C1:38:00:06:A2',
    nickName: 'Late',
    wifiSSID: 'Home',
  });
  await person.tap('Start Connecting');
  await page.getByTestId('way-touch').waitFor({ state: 'detached' });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  await person.waitUntilPhoneIsReleased();
  expect(person.errors).toEqual([]);
});
