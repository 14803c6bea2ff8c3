/** Browser tests in a wide window, as developers see the app after `npm start`. */
import { spawn } from 'node:child_process';

import { expect, onTestFinished, test } from 'vitest';

import packageJson from '../../package.json' with { type: 'json' };
import { findTile, getAccountDevices, pickOnePerScreen } from '../accountDevices.mts';
import { findElementsOutsideColumn } from '../findElementsOutsideColumn.mts';
import { openApp, waitFor } from '../openApp.mts';
import { openAppWithInput } from '../openAppWithInput.mts';

const wideWindow = { width: 1280, height: 800 };

test('the account and password that "npm start" prints can be used to sign in', async () => {
  const [node, ...args] = packageJson.scripts.start.split(' ');
  const server = spawn(node!, args, { env: { ...process.env, PORT: '0' } });
  onTestFinished(() => void server.kill());
  let output = '';
  for (const stream of [server.stdout, server.stderr]) stream.on('data', text => (output += String(text)));
  const findSignIn = () => /at (http\S+)[^]*Sign in with (.+), password (.+)\n/.exec(output);
  await waitFor(() => expect(findSignIn(), output).toBeTruthy(), 100_000);
  const [, url, account, password] = findSignIn()!;

  const { page, tap, fill } = await openAppWithInput({ account: null, sandboxOf: { url: url! }, ...wideWindow });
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
    const app = await openApp(wideWindow);
    const { page } = app;
    for (const device of pickOnePerScreen(await getAccountDevices(app))) {
      await (await findTile(app, device)).click();
      await page.getByTestId('back').waitFor();
      for (const size of [wideWindow, { width: 390, height: 844 }, wideWindow]) {
        await page.setViewportSize(size);
        // The card with the history gets its full size only when the history has loaded.
        await waitFor(async () => {
          expect(await page.getByRole('progressbar').count(), `${device.record.nickName} has loaded`).toBe(0);
          expect(await page.evaluate(findElementsOutsideColumn), `${device.record.nickName} at ${size.width}`).toEqual(
            [],
          );
        });
      }
      await page.getByTestId('back').click();
      await page.getByTestId('back').waitFor({ state: 'detached' });
    }
    expect(await page.getByTestId('column').boundingBox()).toMatchObject({ x: 400, width: 480 });
    expect(app.errors).toEqual([]);
  },
);
