/** Adding a device by each of the three ways, first with a wrong password and then with the right one. */
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { holds, isOn, openPerson } from '../person.mts';

const wrong = 'not "it" 错';
const right = 'sé"cr\\et 密码&+';
const long = { timeout: 60_000 };

async function atTheList() {
  const person = await openPerson();
  const { page } = person;
  await person.phone({ wifi: { password: right } });
  await page.getByTestId('tile-A4:C1:38:00:00:01').waitFor();
  return {
    ...person,
    async choose(way: string) {
      await page.getByTestId('add-device').click();
      await page.getByTestId(`way-${way}`).click();
    },
    async confirmLight() {
      await page.getByRole('checkbox').click();
      await person.tap('Next');
    },
    async givePassword(password: string) {
      await soon(async () => expect(await person.field('WIFI:').inputValue()).toBe('Home'));
      await person.fill('PASSWORD:', password);
      await person.tap('Next step');
    },
    async startAs(name: string, newCategory?: string) {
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
    holdsNothing: () =>
      soon(async () =>
        expect(await person.phoneHolds()).toMatchObject({ ssid: 'Home', bound: false, ports: [], links: [] }),
      ),
    async switches(mac: string, name: string) {
      const tile = page.getByTestId(`tile-${mac}`);
      await tile.getByText(name, { exact: true }).waitFor();
      const relay = tile.getByRole('switch');
      const before = await relay.getAttribute('aria-checked', long);
      await isOn(relay, before === 'true');
      await relay.click();
      await soon(async () => expect(await relay.getAttribute('aria-checked')).not.toBe(before));
    },
    /** What others could read of the passwords, and what the page complained of. */
    async leaks() {
      const spellings = [wrong, right].flatMap(password => [password, JSON.stringify(password).slice(1, -1)]);
      const secrets = [...spellings, ...spellings.map(encodeURIComponent)];
      await person.keepsSecret(...secrets);
      const offTheWire = (await person.log()).filter(({ kind }) => !['burst', 'http', 'bluetooth'].includes(kind));
      const said = [await page.locator('body').innerText(), ...offTheWire.flatMap(entry => Object.values(entry))];
      return [...secrets.filter(secret => said.join('\n').includes(secret)), ...person.errors];
    },
  };
}

test.concurrent('by Touch: no answer comes to a wrong password', async () => {
  const person = await atTheList();
  await person.choose('touch');
  await person.confirmLight();
  await person.givePassword(wrong);
  await person.startAs('Porch');
  await person.page.getByText('Connection timed out').waitFor({ timeout: 90_000 });
  await person.holdsNothing();
  expect(await person.leaks()).toEqual([]);
});

test.concurrent('by Touch: two devices in a new category, and the password is remembered', async () => {
  const person = await atTheList();
  const { page } = person;
  await person.choose('touch');
  await person.confirmLight();
  await page.getByRole('checkbox', { name: 'Remember' }).click();
  await person.givePassword(right);
  await person.startAs('Porch \\ 灯', 'The "yard"');
  await person.button('Continue to add').click(long);
  await person.startAs('Gate');
  await person.button('Back to home page').click(long);
  await person.switches('A4:C1:38:00:06:A1', 'Porch \\ 灯');
  await person.switches('A4:C1:38:06:01:A1', 'Gate');
  expect(await page.getByTestId(/^tile-/).count()).toBe(2);
  await person.holdsNothing();

  await page.reload();
  await person.choose('touch');
  await person.confirmLight();
  await soon(async () => expect(await person.field('PASSWORD:').inputValue()).toBe(right));
  expect(await person.leaks()).toEqual([]);
});

test.concurrent.for(['android', 'oldAndroid', 'iphone'])('through the hotspot, as %s', async system => {
  const person = await atTheList();
  const { page } = person;
  const joinByHand = async () => {
    if (system !== 'oldAndroid') return;
    await person.tap('copy pwd');
    await person.toast('copy success');
    await person.phone({ ssid: 'RavidoriVuzered' });
  };
  await person.phone({ system });
  await person.choose('hotspot');
  await person.tap('Next');
  await person.confirmLight();
  await person.givePassword(wrong);
  await person.startAs('Pump');
  await joinByHand();
  await person.toast('Failed pairing please confirm that the WIFI password is correct');
  await person.back();
  if (system === 'oldAndroid') await person.phone({ ssid: 'Home' });
  await person.holdsNothing();
  await page.getByTestId('start').waitFor();
  await person.back();

  await person.givePassword(right);
  await holds(person.field('Custom device name'), 'Pump');
  await person.startAs('Pump', 'Pond');
  await joinByHand();
  await page.getByTestId('hotspot-progress').waitFor();
  await person.button('Back to home page').click(long);
  await person.holdsNothing();
  await person.switches('A4:C1:38:00:06:A2', 'Pump');
  expect(await person.leaks()).toEqual([]);
});

test.concurrent('over Bluetooth: refused, never online, and then a second module that is', async () => {
  const person = await atTheList();
  const { page } = person;
  const line = (mark: string, text: string) => page.getByTestId(`progress-${mark}`).getByText(text).waitFor(long);
  const findModule = async (...speakersBefore: string[]) => {
    await person.choose('bluetooth');
    await page.getByRole('radio', { name: 'List' }).click();
    // A tap ends the search: what it has not found by then is not in the list.
    for (const name of ['velmorax-5c', ...speakersBefore]) await person.button(name).waitFor();
    for (const name of speakersBefore) {
      await person.tap(name);
      await person.button('Next track').waitFor(long);
      await person.back();
      await person.holdsNothing();
    }
    await person.tap('velmorax-5c');
  };
  await person.phone({ bluetooth: { recv: 0 } });
  await findModule();
  await person.givePassword(wrong);
  await person.startAs('Lost');
  await line('F', '1.Wi-Fi information sent to device');
  await person.phone({ bluetooth: { recv: 1 } });
  await person.back();
  await person.givePassword(wrong);
  await holds(person.field('Custom device name'), 'Lost');
  await page.getByTestId('start').click();
  await line('F', '3.Device network connection');
  await person.tap('Back to home page');
  await person.holdsNothing();

  // The JSON speaker uses the modules' transport.
  await findModule('Velmorax-App-12', 'Velmorax-App-26');
  await person.givePassword(right);
  await person.startAs("Tom's lamp", "Tom's room");
  await line('S', '3.Device network connection');
  await person.tap('Back to home page');
  await person.holdsNothing();
  await person.switches('A4:C1:38:06:01:5C', "Tom's lamp");
  expect(await person.leaks()).toEqual([]);
});

test.concurrent('the screens that only their route opens', async () => {
  const person = await atTheList();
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
  await person.startAs('Read');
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
  await person.holdsNothing();
  expect(person.errors).toEqual([]);
});
