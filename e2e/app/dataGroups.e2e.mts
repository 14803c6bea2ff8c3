/** A browser test of the screens that edit the data groups of power supplies. */
import { expect, test } from 'vitest';

import { openAppWithInput, waitForTextIn, waitUntilOn } from '../openAppWithInput.mts';

test.concurrent.each([
  ['a first-generation supply', 'Test rig supply', 'Modify DGP'],
  ['a second-generation supply', 'Bench supply', 'Modify DGP'],
  ['a master', 'Burn-in rack', 'Data Group'],
])(
  "the data groups of %s: no way to leave a group discards the user's changes without asking",
  async (_, name, tab) => {
    const app = await openAppWithInput();
    const { page } = app;
    await page.getByRole('tab', { name: 'Workshop' }).click();
    const { mac } = (await app.getDevices()).find(({ record }) => record.nickName === name)!;
    await app.openTile(mac);
    await app.tap(tab);
    const editor = page.getByTestId('data-group');
    const chooseGroup = (group: string) => page.getByRole('radio', { name: group }).click();
    async function answer(text: 'Cancel' | 'Ok') {
      await page.getByTestId('alert').getByText('not saved yet').waitFor();
      await app.tap(text);
    }

    await waitForTextIn(editor.getByTestId('V-SET'), /\d/);
    await chooseGroup('M1');
    await waitForTextIn(editor.getByTestId('V-SET'), '03.30');
    await editor.getByTestId('V-SET').click();
    await app.enterOnKeypad('7.77');
    const waysToLeave = [() => chooseGroup('M2'), () => page.keyboard.press('Escape'), app.goBack];
    if (name === 'Burn-in rack') waysToLeave.push(() => page.getByRole('radio', { name: 'Slave 002' }).click());
    for (const leave of waysToLeave) {
      await leave();
      await answer('Cancel');
      await waitUntilOn(page.getByRole('radio', { name: 'M1' }));
      await waitForTextIn(editor.getByTestId('V-SET'), '07.77');
    }
    await page.getByTestId('submit').click();
    await app.waitForToast('Operation success');
    await chooseGroup('M2');
    await waitForTextIn(editor.getByTestId('V-SET'), '05.00');
    await editor.getByRole('switch').click();
    await app.goBack();
    await answer('Ok');
    await editor.waitFor({ state: 'detached' });
    expect(app.getUnexpectedErrors()).toEqual([]);
  },
);
