/** Browser tests in a wide window, as developers see the app after `npm start`. */
import { spawn } from 'node:child_process';

import { expect, onTestFinished, test } from 'vitest';

import app from '../../package.json' with { type: 'json' };
import { besideColumn } from '../column.mts';
import { openDesk, soon } from '../desk.mts';
import { findTile, heldDevices, oneOfEachKind } from '../heldDevices.mts';
import { openPerson } from '../person.mts';

const wideWindow = { width: 1280, height: 800 };

test('the account and password that "npm start" prints can be used to sign in', async () => {
  const [node, ...args] = app.scripts.start.split(' ');
  const server = spawn(node!, args, { env: { ...process.env, PORT: '0' } });
  onTestFinished(() => void server.kill());
  let output = '';
  for (const stream of [server.stdout, server.stderr]) stream.on('data', text => (output += String(text)));
  const findSignIn = () => /at (http\S+)[^]*Sign in with (.+), password (.+)\n/.exec(output);
  await soon(() => expect(findSignIn(), output).toBeTruthy(), 100_000);
  const [, url, account, password] = findSignIn()!;

  const { page, tap, fill } = await openPerson({ account: null, beside: { url: url! }, ...wideWindow });
  await tap('agree');
  await fill('phone,account', account!);
  await fill('Please input your password ', password!);
  await tap('Login');
  await page.getByRole('tab', { name: 'Devices' }).waitFor();
});

test(
  'in a wide window, every device screen stays within its column, also after the window is resized',
  { timeout: 400_000 },
  async () => {
    const desk = await openDesk(wideWindow);
    const { page } = desk;
    for (const device of oneOfEachKind(await heldDevices(desk))) {
      await (await findTile(desk, device)).click();
      await page.getByTestId('back').waitFor();
      for (const size of [wideWindow, { width: 390, height: 844 }, wideWindow]) {
        await page.setViewportSize(size);
        // The card with the history gets its full size only when the history has loaded.
        await soon(async () => {
          expect(await page.getByRole('progressbar').count(), `${device.record.nickName} has loaded`).toBe(0);
          expect(await page.evaluate(besideColumn), `${device.record.nickName} at ${size.width}`).toEqual([]);
        });
      }
      await page.getByTestId('back').click();
      await page.getByTestId('back').waitFor({ state: 'detached' });
    }
    expect(await page.getByTestId('column').boundingBox()).toMatchObject({ x: 400, width: 480 });
    expect(desk.errors).toEqual([]);
  },
);
