/** The developers' gallery: each widget in all its forms. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { openPerson } from '../person.mts';

/** In a form, whether anything is to be seen: words, a picture, or a ground. */
const isDrawn = (form: Locator) =>
  form.evaluate(card =>
    [...card.querySelectorAll('*')].some(part => {
      const { width, height } = part.getBoundingClientRect();
      if (part.matches('svg *')) return width || height;
      const { backgroundColor, backgroundImage, borderTopWidth } = getComputedStyle(part);
      const paints =
        part.matches('img, canvas, iframe, input, textarea') ||
        backgroundColor !== 'rgba(0, 0, 0, 0)' ||
        backgroundImage !== 'none' ||
        borderTopWidth !== '0px' ||
        [...part.childNodes].some(child => child.nodeType === Node.TEXT_NODE && child.nodeValue?.trim());
      return width && height && paints;
    }),
  );

test('every widget of the gallery is drawn in all its forms, and none complains', async () => {
  const { page, url, errors } = await openPerson({ account: null, width: 1280 });
  page.on('console', message => message.type() === 'warning' && errors.push(message.text()));
  await page.goto(`${url}/gallery/`);
  const names = page.getByRole('list').getByRole('link');
  await names.first().waitFor();
  const forms = page.getByTestId('form');
  for (const name of await names.allTextContents()) {
    await names.getByText(name, { exact: true }).click();
    await page.getByRole('radio', { name: 'All forms' }).click();
    await expect.poll(() => forms.count(), { message: name }).toBeGreaterThan(0);
    for (const form of await forms.all()) {
      const what = `${name}, ${await form.locator('xpath=preceding-sibling::*').textContent()}`;
      await expect.poll(() => isDrawn(form), { message: what }).toBeTruthy();
    }
    // What lies above the screens is open where its form stands alone.
    const dialogs = forms.filter({ has: page.getByTestId('opens') });
    for (let n = 0; n < (await dialogs.count()); n++) {
      await dialogs.nth(n).locator('xpath=preceding-sibling::*').click();
      await page.locator('[aria-hidden=true]').getByTestId('form').waitFor({ state: 'attached' });
      await page.goBack();
    }
    expect(errors, name).toEqual([]);
  }
  // The address keeps the choice.
  await page.reload();
  await forms.nth(1).waitFor();
});
