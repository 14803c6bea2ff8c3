/** Browser tests of firmware upgrades for Wi-Fi modules, power supplies and PWM generators. */
import { connectAsync } from 'mqtt';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { openApp, waitFor } from '../openApp.mts';

const waitForUpgradePageToClose = (page: Page) => page.getByTestId('upgrade-page').waitFor({ state: 'detached' });
const supply = 'A4:C1:38:00:F1:3F';
const generator = 'A4:C1:38:00:00:17';

test.concurrent('after a failed upgrade of a Wi-Fi module, a second try installs the new version', async () => {
  const { url, page, errors, saveScreenshot, changeDevice, getDevices, openRoute, closeTopScreen } = await openApp();
  const { record } = (await getDevices()).find(({ mac }) => mac === supply)!;
  const broker = await connectAsync(`${url.replace('http', 'ws')}/mqtt`);
  const messages: string[] = [];
  broker.on('message', (_, text) => messages.push(text.toString()));
  await broker.subscribeAsync(`returnisonline${supply}`);

  // Only V1.0.9 must be paired again after an upgrade.
  const pairingHint = page.getByText(/Please re pair the device/);
  await openRoute('WIFIFirmwareUpgradeScreen', { ...record, guJianVersion: 'V1.0.9' });
  await pairingHint.waitFor();
  await closeTopScreen();
  await waitForUpgradePageToClose(page);

  await openRoute('WIFIFirmwareUpgradeScreen', { ...record, guJianVersion: 'V1.3.3' });
  await changeDevice(supply, { fail: { stage: 2, err: 9 } });
  await page.getByRole('button', { name: 'Upgrade now' }).click();
  await saveScreenshot('firmware-question');
  await page.getByRole('button', { name: 'Ok', exact: true }).click();
  await page.getByText('upgrade fails, error code: 2-9').waitFor();
  await saveScreenshot('firmware-failed');
  await changeDevice(supply, { upgradeRestsAt: { stage: 2, percent: 4 } });
  await page.getByRole('button', { name: 'Update again' }).click();
  await page.getByText('Downloading [40%]').waitFor();
  expect(await pairingHint.count()).toBe(0);
  await saveScreenshot('firmware-wifi');
  await changeDevice(supply, { upgradeRestsAt: null });
  await waitForUpgradePageToClose(page);
  await waitFor(() => expect(messages.at(-1)).toContain(`"isOnLine":true,"version":"${record.guJianBanBen}"`));
  await broker.endAsync();
  expect(errors).toEqual([]);
});

test.concurrent('the user can leave the upgrade of a silent power supply; the upgrade of a PWM generator is shown until its end', async () => {
  const { page, errors, saveScreenshot, changeDevice, openRoute } = await openApp({ language: 'zh' });
  const versions = { chanPinGuJianVersion: '1.0.9', lastGuJianBanBen: '1.2.0' };
  const createFirmwareParams = (code: number) => ({
    chanPinXingHao: code,
    xiaZaiDiZhi: `http://127.0.0.1:8080/firmware/KP-${code}.bin`,
  });
  const startUpgrade = async () => {
    await page.getByRole('button', { name: '立即升级' }).click();
    await page.getByRole('button', { name: '确定' }).click();
  };

  await openRoute('DianYuanFirmwareUpgradeScreen', {
    ...versions,
    ...createFirmwareParams(12010),
    macAddress: supply,
    nickName: '电源',
  });
  await changeDevice(supply, { upgradeRestsAt: { stage: 4, percent: 1 } });
  await startUpgrade();
  await page.getByText('固件写入[10%]').waitFor();
  await changeDevice(supply, { silent: true });
  await saveScreenshot('firmware-supply');
  await page.getByTestId('back').last().click();
  await waitForUpgradePageToClose(page);

  await openRoute('FirmwareUpgradeScreen', { ...versions, ...createFirmwareParams(1201), macAddress: generator });
  await changeDevice(generator, { upgradeRestsAt: { stage: 4, percent: 7 } });
  await startUpgrade();
  await page.getByText(/已写入 70%/).waitFor();
  await saveScreenshot('firmware-pwm');
  await changeDevice(generator, { upgradeRestsAt: null });
  await page.getByRole('button', { name: '完成' }).click();
  await page.getByText('固件版本 1.2.0').waitFor();
  await saveScreenshot('firmware-latest');
  expect(errors).toEqual([]);
});
