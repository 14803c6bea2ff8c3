/** Browser tests of sharing devices, and of managing devices and categories. */
import { expect, test } from 'vitest';

import { CryptoHelper } from '../../src/shell/backEnd/CryptoHelper.ts';
import { openApp, type OpenedApp, waitFor } from '../openApp.mts';
import { openAppWithInput } from '../openAppWithInput.mts';

const getCategoryTab = (app: OpenedApp, name: string) => app.page.getByRole('tab', { name, exact: true });
const goBack = (app: OpenedApp) => app.page.getByTestId('back').last().click();

test('a shared device appears at once in the app of the recipient, and the owner can end the share', async () => {
  const owner = await openApp();
  const friend = await openApp({ account: 'second', language: 'zh', sandboxOf: owner });
  const { page } = owner;
  await friend.page.getByTestId('tab-WoDeSheBei').waitFor();

  await page.getByText('Living room lamp').click();
  await page.getByRole('button', { name: 'Share', exact: true }).click();
  await page.getByText('The device is not shared to any user').waitFor();
  await page.getByTestId('add').click();
  await page.getByRole('textbox', { name: 'Please enter account' }).fill('13800138001');
  await page.keyboard.press('Enter');
  await page.getByText('13800138001', { exact: true }).waitFor();

  await friend.page.getByText('接收到了新的分享设备').click();
  await getCategoryTab(friend, '接收到的分享设备').click();
  await friend.page.getByText('Living room lamp').waitFor();
  await friend.saveScreenshot('management-received');

  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByText('+86-13800138001').waitFor();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByText('The device is not shared to any user').waitFor();
  expect([owner.errors, friend.errors]).toEqual([[], []]);
});

/** Creates categories directly at the back end. */
async function addCategories(app: OpenedApp, names: string[]) {
  const token = (await app.getLog()).find(entry => entry.token)!.token!;
  for (const name of names) {
    const body = new FormData();
    body.append('params', CryptoHelper.encrypt(`{name:"${name}"}`));
    await fetch(`${app.url}/api/userDevice/createUserDeviceClassify`, {
      method: 'POST',
      headers: { xAuthToken: token },
      body,
    });
  }
}

test('categories can be reordered by mouse, touch and keyboard, also when the list is longer than the screen', async () => {
  const app = await openApp();
  const { page } = app;
  await getCategoryTab(app, 'Workshop').waitFor();
  await addCategories(
    app,
    Array.from({ length: 14 }, (_, n) => `Shelf ${n + 1}`),
  );
  await page.getByTestId('category-panel').click();
  await page.getByText('Category management').click();
  await page.getByRole('button', { name: 'Add new classification' }).waitFor();
  await page.getByTestId('header-button').last().click();

  const getHandle = (name: string) => page.getByRole('slider', { name, exact: true });
  const readNames = () =>
    page.getByRole('slider').evaluateAll(sliders =>
      sliders
        .map(slider => ({ name: slider.getAttribute('aria-label'), top: slider.getBoundingClientRect().top }))
        .toSorted((a, b) => a.top - b.top)
        .map(({ name }) => name),
    );
  const getHandleCenter = async (name: string) => {
    await getHandle(name).scrollIntoViewIfNeeded();
    const { x, y, width, height } = (await getHandle(name).boundingBox())!;
    return [x + width / 2, y + height / 2] as const;
  };

  const [x, y] = await getHandleCenter('Home');
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, 755, { steps: 15 });
  await waitFor(async () => expect((await readNames()).at(-1)).toBe('Home'));
  await app.saveScreenshot('management-order');
  await page.mouse.up();

  const cdp = await page.context().newCDPSession(page);
  const dispatchTouch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints });
  await page.waitForTimeout(400);
  const [touchX, touchY] = await getHandleCenter('Shelf 14');
  await dispatchTouch('touchStart', { x: touchX, y: touchY });
  for (let step = 1; step <= 15; step++) {
    await page.waitForTimeout(16);
    await dispatchTouch('touchMove', { x: touchX, y: touchY + ((95 - touchY) * step) / 15 });
  }
  await waitFor(async () => expect((await readNames())[0]).toBe('Shelf 14'));
  await dispatchTouch('touchEnd');
  await page.waitForTimeout(400);

  await getHandle('Workshop').press('ArrowDown');
  await getHandle('Workshop').press('ArrowDown');
  await getHandle('Workshop').press('ArrowUp');
  const expectedOrder = [
    'Shelf 14',
    'Greenhouse',
    'Workshop',
    ...Array.from({ length: 13 }, (_, n) => `Shelf ${n + 1}`),
    'Home',
  ];
  await waitFor(async () => expect(await readNames()).toEqual(expectedOrder));
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Add new classification' }).waitFor();
  await goBack(app);
  await page.getByTestId('category-panel').click();
  await waitFor(async () => {
    const tabTexts = await page.getByRole('tablist').first().getByRole('tab').allInnerTexts();
    expect(tabTexts.filter(name => expectedOrder.includes(name))).toEqual(expectedOrder);
  });
  expect(app.errors).toEqual([]);
});

test('with a slow back end, an overlay stays until the new order is saved, and late responses do not undo later changes', async () => {
  const app = await openAppWithInput();
  const { page, changeResponses, button, tap } = app;
  const delayAnswer = (call: string) => changeResponses({ path: `/api/userDevice/${call}`, delay: 1500 });
  const waitingOverlay = page.getByTestId('waiting');
  await page.getByTestId('category-panel').click();
  await page.getByText('Category management').click();
  await button('Add new classification').waitFor();
  const readNames = () =>
    page
      .getByRole('slider')
      .evaluateAll(sliders =>
        sliders
          .toSorted((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
          .map(slider => slider.getAttribute('aria-label')),
      );
  const moveHomeDown = async () => {
    await page.getByTestId('header-button').last().click();
    await page.getByRole('slider', { name: 'Home', exact: true }).press('ArrowDown');
  };
  await moveHomeDown();
  await delayAnswer('batchUpdateSort');
  await delayAnswer('getAllUserDeviceClassify');
  await tap('Save');
  await waitingOverlay.waitFor();
  await waitingOverlay.waitFor({ state: 'detached' });
  const reloadResponse = page.waitForResponse(/getAllUserDeviceClassify/);
  await moveHomeDown();
  await reloadResponse;
  await page.waitForTimeout(500);
  expect(await readNames()).toEqual(['Workshop', 'Greenhouse', 'Home']);
  await app.goBack();
  await page.getByRole('tab', { name: 'Workshop', exact: true }).click();

  // When the user has closed the waiting overlay, the late response must not open a dialog.
  await delayAnswer('getAllUserDeviceClassify');
  const lateResponse = page.waitForResponse(/getAllUserDeviceClassify/);
  await page
    .getByTestId(/^move-/)
    .first()
    .click();
  await page.getByTestId('waiting-close').click();
  await page.getByTestId('search').fill('room');
  await lateResponse;
  await page.waitForTimeout(500);
  expect(await page.getByRole('dialog').count()).toBe(0);
  expect(app.errors).toEqual([]);
});

test('a category can be created, filled, renamed and deleted, and several devices can be deleted at once', async () => {
  const app = await openApp();
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  await getCategoryTab(app, 'Workshop').waitFor();
  await page.getByTestId('category-panel').click();
  await page.getByText('Category management').click();
  await button('Add new classification').click();
  await page.getByRole('textbox', { name: 'Name:' }).fill('Attic "A"');
  await app.changeResponses({ path: '/api/userDevice/createUserDeviceClassify', drop: true });
  await button('Save').click();
  await page.getByText('ERR00019').waitFor();
  // The app ignores taps right after an alert appears. Users need more time than that to read it.
  await page.waitForTimeout(300);
  await button('OK').click();
  expect(app.errors.splice(0)).toEqual([expect.stringContaining('Failed to load resource')]);
  await button('Save').click();

  await page.getByText('Attic "A"').last().click();
  await page.getByText('No devices in this category').waitFor();
  await page.getByText('Moved from other categories').click();
  await button('Home').click();
  for (const name of ['Study PC', 'Living room lamp']) await page.getByRole('checkbox', { name }).click();
  await button('Move').click();
  await waitFor(() => expect(app.shownMessages.toast).not.toEqual([]));
  await goBack(app);
  await page.getByRole('textbox', { name: 'Name:' }).fill('Loft');
  await button('Delete Study PC').waitFor();
  await button('Save').click();
  await app.saveScreenshot('management-category');
  await goBack(app);

  await button('Greenhouse').click();
  await page.getByTestId('header-button').last().click();
  await button('Confirm').click();
  await button('Add new classification').waitFor();
  await goBack(app);
  await getCategoryTab(app, 'Loft').waitFor();
  expect(await getCategoryTab(app, 'Greenhouse').count()).toBe(0);

  await page.getByTestId('menu').click();
  await page.getByText('Device management').click();
  await button('Loft').click();
  for (const name of ['Study PC', 'Living room lamp']) await page.getByRole('checkbox', { name }).click();
  await app.saveScreenshot('management-devices');
  await button('Delete').click();
  await page.getByText('Study PC;Living room lamp').waitFor();
  await button('Confirm').click();
  await button('Loft').click();
  await page.getByText('No devices in this category').waitFor();
  await goBack(app);
  await getCategoryTab(app, 'Loft').click();
  await page.getByText('There is currently no device available, please add it').waitFor();
  expect(app.errors).toEqual([]);
});

test('after the user has closed the waiting overlay, a late response does not change what the user has done since', async () => {
  const app = await openAppWithInput();
  const { page, button } = app;
  let releaseAnswer = () => {};
  /**
   * Runs `act`, which sends a request, and closes the waiting overlay. The request reaches the back end only when
   * `releaseAnswer` is called.
   */
  const runAndCloseOverlay = async (path: string, act: () => Promise<unknown>) => {
    const answer = new Promise<void>(resolve => (releaseAnswer = resolve));
    await page.route(`**/${path}`, route => answer.then(() => route.continue()), { times: 1 });
    await act();
    await page.getByTestId('waiting-close').click();
  };
  await page.getByTestId('menu').click();
  await page.getByText('Device management').click();
  await button('Workshop').last().click();
  const name = (await page.getByRole('checkbox').first().textContent())!;
  await page.getByRole('checkbox').first().click();
  await button('Move').click();
  await runAndCloseOverlay('updateUserDeviceClassifyIdBatch', () =>
    page.getByRole('dialog').getByText('Greenhouse').click(),
  );
  await button('Delete').click();
  releaseAnswer();
  await app.waitForToast('Moved');
  await page.getByRole('dialog').getByText(name, { exact: true }).waitFor();
  await button('Confirm').click();
  await app.waitForToast('Deleted');
  const [moved, deleted] = (await app.getLog()).flatMap(({ path, text }) => (path?.endsWith('Batch') ? text! : []));
  expect(moved?.replace(/,userClassify.*/, '}')).toBe(deleted);
  await app.goBack();

  await getCategoryTab(app, 'Home').click();
  await page.getByText('Living room lamp').click();
  await button('Share').click();
  await button('Add').click();
  await app.fill('Please enter account', '13800138001');
  await runAndCloseOverlay('createDeviceShare', () => page.keyboard.press('Enter'));
  await app.fill('Please enter account', '13900000000');
  releaseAnswer();
  await app.waitForToast('The device has been shared');
  await page.keyboard.press('Enter');
  await page.getByText('13900000000', { exact: true }).waitFor();
  await page.getByText('13800138001', { exact: true }).waitFor();
  expect(app.getUnexpectedErrors()).toEqual([]);
});
