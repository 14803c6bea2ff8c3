/** Both generations of DC power supplies, from their tiles to the export, over each of their ways. */
import { readFile } from 'node:fs/promises';

import { expect, test } from 'vitest';

import { soon, tileCorner } from '../desk.mts';
import { openPerson, reads } from '../person.mts';

const macOf = (end: string) => `A4:C1:38:00:${end}`;

async function atSupply(end: string) {
  const desk = await openPerson();
  const { page } = desk;
  const mac = macOf(end);
  const cell = (id: string) => page.getByTestId('supply').getByTestId(id);
  /** A tap waits by itself for the cover to go. */
  async function type(id: string, ...keys: string[]) {
    await cell(id).click();
    await desk.keyIn(keys);
  }
  await page.getByRole('tab', { name: 'Workshop' }).click();
  return {
    ...desk,
    mac,
    cell,
    type,
    enter: () => page.getByTestId(`tile-${mac}`).click(tileCorner),
    /** The supply's commands of one method that came over the broker. */
    overBroker: async (method: string) => (await desk.published(`APPWT${mac}`)).filter(text => text.includes(method)),
    /** Nothing of the screen is left, and the tile below goes on following its supply. */
    async leave() {
      await desk.back();
      await soon(async () => expect(await desk.phoneHolds()).toMatchObject({ links: [], ports: [] }));
      await desk.device(mac, { registers: { 0: 777 } });
      await page.getByTestId(`tile-${mac}`).getByText('07.77V').waitFor();
      expect(desk.faults()).toEqual([]);
    },
  };
}
type AtSupply = Awaited<ReturnType<typeof atSupply>>;

/** What both generations and both classes of models do alike. The readings prove that the supply obeyed. */
async function workControls({ page, cell, type, tap, device, mac }: AtSupply, amperes: RegExp) {
  await cell('V-SET').click();
  await page.keyboard.type('12,5');
  await page.keyboard.press('Enter');
  await reads(cell('voltage'), /12\.[45]\dV$/);
  await type('I-SET', '.', '5');
  await reads(cell('current'), amperes);
  await type('voltage', '3');
  await reads(cell('alarm'), 'OVP');
  await reads(cell('output'), 'OFF');
  await type('S-OVP', '3', '0');
  await cell('alarm').click();
  await tap('Confirm');
  await reads(cell('alarm'), /^$/);
  await cell('output').click();
  await reads(cell('output'), 'ON');
  await type('S-OWH', 'KWh', '1', '2');
  await reads(cell('S-OWH'), /^12\.00?KWh$/);
  for (const id of ['lock', 'buzzer', 'S-INI']) {
    const before = await cell(id).getAttribute('aria-checked');
    await cell(id).click();
    await soon(async () => expect(await cell(id).getAttribute('aria-checked')).not.toBe(before));
  }
  await cell('temperature').click();
  await reads(cell('S-OTP'), 'ºF');
  await device(mac, { registers: { 21: 6 } });
  await reads(cell('EXTRACT-M'), 'M6');
  await cell('EXTRACT-M').click();
  await tap('Confirm');
  await reads(cell('EXTRACT-M'), 'M0');
}

/** The other limits, and the counters. Each limit is read after later reports, so it is the supply's own. */
async function limitAndClear({ cell, type, tap, moveClock }: AtSupply) {
  const limits = {
    'S-LVP': '7',
    'S-OCP': '9',
    'S-OPP': '400',
    'S-OHP_H': '8',
    'S-OHP_M': '5',
    'S-OAH': '6',
    'S-OTP': '190',
  };
  for (const [id, keys] of Object.entries(limits)) await type(id, ...keys.split(''));
  await moveClock({ minutes: 61 });
  for (const [id, cleared] of [
    ['hours', /Time0:0:\d+$/],
    ['capacity', /Ah0\.0\d+Ah$/],
    ['energy', /Wh0\.\d+Wh$/],
  ] as const) {
    await soon(async () => expect(await cell(id).textContent()).not.toMatch(cleared));
    await cell(id).click();
    await tap('ok');
    await reads(cell(id), cleared);
  }
  for (const [id, keys] of Object.entries(limits)) await reads(cell(id), new RegExp(`^0?${keys}(\\.0+)?\\D*$`));
}

test.concurrent('a big classic supply: controls, bus, an absence, the export', async () => {
  const desk = await atSupply('02:56');
  const { page, cell, mac } = desk;
  await desk.enter();
  await reads(cell('V-SET'), '36.00');
  await desk.picture('supply-classic');
  await workControls(desk, /00\.(49|50|51)A$/);

  await cell('B-LED').click();
  await page.getByTestId('slider').click({ position: { x: 2, y: 3 } });
  await desk.picture('supply-slider');
  await desk.device(mac, { online: false });
  await page.getByText('The device is offline').waitFor();
  expect(await page.getByRole('dialog').count()).toBe(0);
  await desk.device(mac, { online: true });
  await desk.tap('Confirm');
  await reads(cell('B-LED'), /^0/);
  await cell('SLEEP').click();
  await page.getByRole('slider').press('ArrowRight');
  await desk.tap('Confirm');
  await reads(cell('SLEEP'), /^4m/);

  await cell('rate').click();
  await page.getByRole('radio', { name: '19200' }).click();
  await page.getByTestId('alert').getByText('Modbus communication is abnormal').waitFor();
  await desk.tap('OK');
  await cell('rate').click();
  await page.getByRole('radio', { name: '9600' }).click();
  await limitAndClear(desk);

  const [download] = await Promise.all([page.waitForEvent('download'), desk.tap('Export')]);
  expect(download.suggestedFilename()).toMatch(/^Anodising supply\d{14}\.csv$/);
  expect(await readFile(await download.path(), 'utf8')).toMatch(
    /^\uFEFFCompany: Velmorax\r\nDay,Time,Voltage\(V\),Current\(A\),Power\(W\),INPUT\(V\)\r\n(\d+-\d+,\d\d:\d\d:\d\d,\d+\.\d\d,\d+\.\d{3},\d+\.\d\d,\d+\.\d\d\r\n){10,}$/,
  );
  await desk.tap('Share');
  await page.getByRole('heading', { name: 'Sharing device' }).waitFor();
  await desk.back();
  await desk.leave();
});

test.concurrent('over Bluetooth while the broker is down, then over the broker when the link is lost', async () => {
  const desk = await atSupply('F1:3F');
  const { cell } = desk;
  await desk.enter();
  await soon(async () => expect((await desk.log()).some(({ op }) => op === 'heard')).toBe(true), 20_000);
  await desk.breakBroker(3600);
  await workControls(desk, /0\.(49|50)\dA$/);
  await desk.breakBroker(0);
  expect(await desk.overBroker('ONOFF')).toEqual([]);

  await desk.phone({ scan: [], drop: true });
  await desk.device(desk.mac, { registers: { 12: 700 } });
  await reads(cell('V-SET'), '7.00', 20_000);
  await cell('lock').click();
  await soon(async () => expect(await desk.overBroker('LOCK')).toHaveLength(1));

  await desk.type('address', '2');
  await desk.page.getByTestId('alert').getByText('Modbus communication is abnormal').waitFor();
  await desk.tap('OK');
  await desk.type('address', '1');
  await desk.type('S-ETP', '7', '0');
  await limitAndClear(desk);
  await reads(cell('S-ETP'), /^70/);
  await desk.leave();
});

test.concurrent('over the LAN, its chart, its clock; over the broker when the LAN falls silent', async () => {
  const desk = await atSupply('02:53');
  const { page, cell } = desk;
  await desk.enter();
  await reads(cell('V-SET'), '9.00');
  await soon(async () => expect((await desk.log()).some(({ kind }) => kind === 'datagram')).toBe(true));
  await desk.device(desk.mac, { online: false });
  // Only the LAN can bring this.
  await desk.device(desk.mac, { registers: { 21: 5 } });
  await reads(cell('EXTRACT-M'), 'M5');
  await desk.type('V-SET', '6');
  await reads(cell('voltage'), /0(5\.9|6\.0)\dV$/);
  expect(await desk.overBroker('V-SET')).toEqual([]);
  await desk.device(desk.mac, { online: true });

  await cell('legend-current').click();
  await cell('line-current').waitFor({ state: 'detached' });
  const chart = (await cell('live-chart').boundingBox())!;
  await page.mouse.move(chart.x + 100, chart.y + 100);
  await page.mouse.down();
  await page.mouse.move(chart.x + chart.width - 5, chart.y + 100, { steps: 4 });
  await reads(cell('tip'), /^时间：\d\d:\d\d:\d\dVoltage：0[56]\.\d\d V$/);
  await desk.picture('supply-tooltip');
  await page.mouse.up();
  await cell('tip').waitFor({ state: 'detached' });

  const clock = desk.button('Weather');
  await clock.hover();
  await page.mouse.down();
  await page.mouse.move(2, 840, { steps: 8 });
  await page.mouse.up();
  await soon(async () => expect(await clock.boundingBox()).toMatchObject({ x: 10, y: 844 - 65 }));
  await clock.tap();
  await cell('output').waitFor({ state: 'hidden' });
  await desk.back();

  await desk.phone({ lan: { devices: [] } });
  await desk.device(desk.mac, { registers: { 12: 700 } });
  await reads(cell('V-SET'), '7.00');
  await cell('output').click();
  await reads(cell('output'), 'OFF');

  await desk.device(desk.mac, { silent: true });
  await cell('output').click();
  await page.getByTestId('busy').waitFor();
  await page.keyboard.press('Escape');
  expect([await page.getByTestId('busy').count(), await page.getByTestId('busy-close').count()]).toEqual([1, 0]);
  await desk.device(desk.mac, { silent: false });
  await desk.leave();
});

test.concurrent('a big supply in standby is woken and worked; a small classic one too', async () => {
  const big = await atSupply('F2:42');
  await big.enter();
  await reads(big.cell('output'), 'Power OFF');
  await big.cell('output').click();
  await big.tap('Ok');
  await reads(big.cell('output'), /^OFF$/);
  await big.cell('output').click();
  await workControls(big, /00\.(49|50|51)A$/);
  expect(big.errors).toEqual([]);

  const small = await atSupply('02:52');
  await small.enter();
  await reads(small.cell('V-SET'), '12.00');
  await workControls(small, /0\.(49|50)\dA$/);
  await small.leave();
});

test.concurrent('two phones at one master: each page keeps to its own supply', async () => {
  const mac = macOf('F5:A1');
  async function atSlave(desk: Awaited<ReturnType<typeof openPerson>>, name: string, volts: string) {
    const { page } = desk;
    const cell = (id: string) => page.getByTestId('supply').getByTestId(id);
    await page.getByRole('tab', { name: 'Workshop' }).click();
    await page.getByTestId(`tile-${mac}`).click(tileCorner);
    await desk.tap(`Details Slave ${name}`);
    await reads(cell('V-SET'), volts);
    return cell;
  }
  const one = await openPerson();
  // Only a master on the broker tells both phones the same.
  await one.phone({ lan: { devices: [] } });
  const cell = await atSlave(one, '002', '48.00');
  const other = await atSlave(await openPerson({ beside: one }), '007', '24.00');
  await other('lock').click();
  await cell('I-SET').click();
  await one.keyIn('1.5');
  await one.device(mac, { slave: { address: 2, registers: { 21: 4 } } });
  await one.device(mac, { slave: { address: 7, registers: { 21: 5 } } });
  await Promise.all([reads(cell('EXTRACT-M'), 'M4'), reads(other('EXTRACT-M'), 'M5')]);
  await Promise.all([reads(cell('I-SET'), '1.50'), reads(other('I-SET'), '1.500')]);
  expect((await one.published(`APPWT${mac}`)).filter(text => text.includes('I-SET'))).toHaveLength(1);
  expect((await one.published(`APPWT${mac}`)).join()).toContain('"method":"I-SET","param":150,"add":2');
});
