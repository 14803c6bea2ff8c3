/** Adding a device by each of the three ways, first with a wrong password and then with the right one. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { holds, isOn, openPerson } from '../person.mts';

const wrongPassword = 'not "it" 错';
const rightPassword = 'sé"cr\\et 密码&+';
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
    async startWithName(name: string, newCategory?: string) {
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
    waitUntilPhoneIsFree: () =>
      soon(async () =>
        expect(await person.phoneHolds()).toMatchObject({ ssid: 'Home', bound: false, ports: [], links: [] }),
      ),
    async testRelay(mac: string, name: string) {
      const tile = page.getByTestId(`tile-${mac}`);
      await tile.getByText(name, { exact: true }).waitFor();
      const relay = tile.getByRole('switch');
      const before = await relay.getAttribute('aria-checked', longTimeout);
      await isOn(relay, before === 'true');
      await relay.click();
      await soon(async () => expect(await relay.getAttribute('aria-checked')).not.toBe(before));
    },
    /** What others could read of the passwords, and what the page complained of. */
    async findLeaks() {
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

test.concurrent('by Touch: no answer comes to a wrong password', async () => {
  const person = await openList();
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await person.enterPassword(wrongPassword);
  await person.startWithName('Porch');
  await person.page.getByText('Connection timed out').waitFor({ timeout: 90_000 });
  await person.waitUntilPhoneIsFree();
  expect(await person.findLeaks()).toEqual([]);
});

test.concurrent('by Touch: two devices in a new category, and the password is remembered', async () => {
  const person = await openList();
  const { page } = person;
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await page.getByRole('checkbox', { name: 'Remember' }).click();
  await person.enterPassword(rightPassword);
  await person.startWithName('Porch \\ 灯', 'The "yard"');
  await person.button('Continue to add').click(longTimeout);
  await person.startWithName('Gate');
  await person.button('Back to home page').click(longTimeout);
  await person.testRelay('A4:C1:38:00:06:A1', 'Porch \\ 灯');
  await person.testRelay('A4:C1:38:06:01:A1', 'Gate');
  expect(await page.getByTestId(/^tile-/).count()).toBe(2);
  await person.waitUntilPhoneIsFree();

  await page.reload();
  await person.chooseMethod('touch');
  await person.confirmBlinkingLight();
  await soon(async () => expect(await person.field('PASSWORD:').inputValue()).toBe(rightPassword));
  expect(await person.findLeaks()).toEqual([]);
});

test.concurrent.for(['android', 'oldAndroid', 'iphone'])('through the hotspot, as %s', async system => {
  const person = await openList();
  const { page } = person;
  const joinManually = async () => {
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
  await person.startWithName('Pump');
  await joinManually();
  await person.toast('Failed pairing please confirm that the WIFI password is correct');
  await person.back();
  if (system === 'oldAndroid') await person.phone({ ssid: 'Home' });
  await person.waitUntilPhoneIsFree();
  await page.getByTestId('start').waitFor();
  await person.back();

  await person.enterPassword(rightPassword);
  await holds(person.field('Custom device name'), 'Pump');
  await person.startWithName('Pump', 'Pond');
  await joinManually();
  await page.getByTestId('hotspot-progress').waitFor();
  await person.button('Back to home page').click(longTimeout);
  await person.waitUntilPhoneIsFree();
  await person.testRelay('A4:C1:38:00:06:A2', 'Pump');
  expect(await person.findLeaks()).toEqual([]);
});

test.concurrent('over Bluetooth: refused, never online, and then a second module that is', async () => {
  const person = await openList();
  const { page } = person;
  const waitForProgress = (mark: string, text: string) =>
    page.getByTestId(`progress-${mark}`).getByText(text).waitFor(longTimeout);
  const chooseModule = async (...speakersBefore: string[]) => {
    await person.chooseMethod('bluetooth');
    await page.getByRole('radio', { name: 'List' }).click();
    // A tap ends the search: what it has not found by then is not in the list.
    for (const name of ['velmorax-5c', ...speakersBefore]) await person.button(name).waitFor();
    for (const name of speakersBefore) {
      await person.tap(name);
      await person.button('Next track').waitFor(longTimeout);
      await person.back();
      await person.waitUntilPhoneIsFree();
    }
    await person.tap('velmorax-5c');
  };
  await person.phone({ bluetooth: { recv: 0 } });
  await chooseModule();
  await person.enterPassword(wrongPassword);
  await person.startWithName('Lost');
  await waitForProgress('F', '1.Wi-Fi information sent to device');
  await person.phone({ bluetooth: { recv: 1 } });
  await person.back();
  await person.enterPassword(wrongPassword);
  await holds(person.field('Custom device name'), 'Lost');
  await page.getByTestId('start').click();
  await waitForProgress('F', '3.Device network connection');
  await person.tap('Back to home page');
  await person.waitUntilPhoneIsFree();

  // The JSON speaker uses the modules' transport.
  await chooseModule('Velmorax-App-12', 'Velmorax-App-26');
  await person.enterPassword(rightPassword);
  await person.startWithName("Tom's lamp", "Tom's room");
  await waitForProgress('S', '3.Device network connection');
  await person.tap('Back to home page');
  await person.waitUntilPhoneIsFree();
  await person.testRelay('A4:C1:38:06:01:5C', "Tom's lamp");
  expect(await person.findLeaks()).toEqual([]);
});

test.concurrent('the screens that only their route opens', async () => {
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
  await person.startWithName('Read');
  await person.tap('OK');
  await person.tap('Back to home page');

  await person.open('TianJiaSheBeiIndexScreen', {});
  await page.getByTestId('way-touch').waitFor();
  const registered = (await person.log()).find(({ path }) => path?.endsWith('/createUserDevice'));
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
  await person.waitUntilPhoneIsFree();
  expect(person.errors).toEqual([]);
});
