/** Browser tests of sharing devices, and of managing devices and categories. */
import { expect, test } from 'vitest';

import { CryptoHelper } from '../../src/shell/backEnd/CryptoHelper.ts';
import { type Desk, openDesk, soon } from '../desk.mts';
import { openPerson } from '../person.mts';

const getCategoryTab = (desk: Desk, name: string) => desk.page.getByRole('tab', { name, exact: true });
const goBack = (desk: Desk) => desk.page.getByTestId('back').last().click();

test('a shared device appears at once in the app of the recipient, and the owner can end the share', async () => {
  const owner = await openDesk();
  const friend = await openDesk({ account: 'second', language: 'zh', beside: owner });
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
  await friend.picture('management-received');

  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByText('+86-13800138001').waitFor();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByText('The device is not shared to any user').waitFor();
  expect([owner.errors, friend.errors]).toEqual([[], []]);
});

/** Creates categories directly at the back end. */
async function addCategories(desk: Desk, names: string[]) {
  const token = (await desk.log()).find(entry => entry.token)!.token!;
  for (const name of names) {
    const body = new FormData();
    body.append('params', CryptoHelper.encrypt(`{name:"${name}"}`));
    await fetch(`${desk.url}/api/userDevice/createUserDeviceClassify`, {
      method: 'POST',
      headers: { xAuthToken: token },
      body,
    });
  }
}

test('categories can be reordered by mouse, touch and keyboard, also when the list is longer than the screen', async () => {
  const desk = await openDesk();
  const { page } = desk;
  await getCategoryTab(desk, 'Workshop').waitFor();
  await addCategories(
    desk,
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
  await soon(async () => expect((await readNames()).at(-1)).toBe('Home'));
  await desk.picture('management-order');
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
  await soon(async () => expect((await readNames())[0]).toBe('Shelf 14'));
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
  await soon(async () => expect(await readNames()).toEqual(expectedOrder));
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'Add new classification' }).waitFor();
  await goBack(desk);
  await page.getByTestId('category-panel').click();
  await soon(async () => {
    const tabTexts = await page.getByRole('tablist').first().getByRole('tab').allInnerTexts();
    expect(tabTexts.filter(name => expectedOrder.includes(name))).toEqual(expectedOrder);
  });
  expect(desk.errors).toEqual([]);
});

test('with a slow back end, an overlay stays until the new order is saved, and late responses do not undo later changes', async () => {
  const desk = await openPerson();
  const { page, answer, button, tap } = desk;
  const delayAnswer = (call: string) => answer({ path: `/api/userDevice/${call}`, delay: 1500 });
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
  await desk.back();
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
  expect(desk.errors).toEqual([]);
});

test('a category can be created, filled, renamed and deleted, and several devices can be deleted at once', async () => {
  const desk = await openDesk();
  const { page } = desk;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  await getCategoryTab(desk, 'Workshop').waitFor();
  await page.getByTestId('category-panel').click();
  await page.getByText('Category management').click();
  await button('Add new classification').click();
  await page.getByRole('textbox', { name: 'Name:' }).fill('Attic "A"');
  await desk.answer({ path: '/api/userDevice/createUserDeviceClassify', drop: true });
  await button('Save').click();
  await page.getByText('ERR00019').waitFor();
  // The app ignores taps right after an alert appears. Users need more time than that to read it.
  await page.waitForTimeout(300);
  await button('OK').click();
  expect(desk.errors.splice(0)).toEqual([expect.stringContaining('Failed to load resource')]);
  await button('Save').click();

  await page.getByText('Attic "A"').last().click();
  await page.getByText('No devices in this category').waitFor();
  await page.getByText('Moved from other categories').click();
  await button('Home').click();
  for (const name of ['Study PC', 'Living room lamp']) await page.getByRole('checkbox', { name }).click();
  await button('Move').click();
  await soon(() => expect(desk.said.toast).not.toEqual([]));
  await goBack(desk);
  await page.getByRole('textbox', { name: 'Name:' }).fill('Loft');
  await button('Delete Study PC').waitFor();
  await button('Save').click();
  await desk.picture('management-category');
  await goBack(desk);

  await button('Greenhouse').click();
  await page.getByTestId('header-button').last().click();
  await button('Confirm').click();
  await button('Add new classification').waitFor();
  await goBack(desk);
  await getCategoryTab(desk, 'Loft').waitFor();
  expect(await getCategoryTab(desk, 'Greenhouse').count()).toBe(0);

  await page.getByTestId('menu').click();
  await page.getByText('Device management').click();
  await button('Loft').click();
  for (const name of ['Study PC', 'Living room lamp']) await page.getByRole('checkbox', { name }).click();
  await desk.picture('management-devices');
  await button('Delete').click();
  await page.getByText('Study PC;Living room lamp').waitFor();
  await button('Confirm').click();
  await button('Loft').click();
  await page.getByText('No devices in this category').waitFor();
  await goBack(desk);
  await getCategoryTab(desk, 'Loft').click();
  await page.getByText('There is currently no device available, please add it').waitFor();
  expect(desk.errors).toEqual([]);
});

test('after the user has closed the waiting overlay, a late response does not change what the user has done since', async () => {
  const desk = await openPerson();
  const { page, button } = desk;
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
  await desk.toast('Moved');
  await page.getByRole('dialog').getByText(name, { exact: true }).waitFor();
  await button('Confirm').click();
  await desk.toast('Deleted');
  const [moved, deleted] = (await desk.log()).flatMap(({ path, text }) => (path?.endsWith('Batch') ? text! : []));
  expect(moved?.replace(/,userClassify.*/, '}')).toBe(deleted);
  await desk.back();

  await getCategoryTab(desk, 'Home').click();
  await page.getByText('Living room lamp').click();
  await button('Share').click();
  await button('Add').click();
  await desk.fill('Please enter account', '13800138001');
  await runAndCloseOverlay('createDeviceShare', () => page.keyboard.press('Enter'));
  await desk.fill('Please enter account', '13900000000');
  releaseAnswer();
  await desk.toast('The device has been shared');
  await page.keyboard.press('Enter');
  await page.getByText('13900000000', { exact: true }).waitFor();
  await page.getByText('13800138001', { exact: true }).waitFor();
  expect(desk.faults()).toEqual([]);
});
