/** The start of the app, and the frame around all screens. */
import { expect, test } from 'vitest';

import { openDesk } from './desk.mts';

test('a signed-in user sees five tabs, and a screen opens above them', async () => {
  const { page, errors, picture } = await openDesk();
  await page.getByRole('tab', { name: 'Profile' }).click();
  await picture('profile');
  expect(errors).toEqual([]);
});
