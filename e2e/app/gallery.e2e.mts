/** The developers' gallery: each widget in all its forms. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { soon } from '../desk.mts';
import { openPerson } from '../person.mts';

/** The forms in which nothing is to be seen: no words, no picture, no ground. */
const findEmptyForms = (forms: Locator) =>
  forms.evaluateAll(cards => {
    const isVisible = (part: Element) => {
      const { width, height } = part.getBoundingClientRect();
      if (part.matches('svg *')) return width || height;
      const { backgroundColor, backgroundImage, borderTopWidth } = getComputedStyle(part);
      const hasContent =
        part.matches('img, canvas, iframe, input, textarea') ||
        backgroundColor !== 'rgba(0, 0, 0, 0)' ||
        backgroundImage !== 'none' ||
        borderTopWidth !== '0px' ||
        [...part.childNodes].some(child => child.nodeType === Node.TEXT_NODE && child.nodeValue?.trim());
      return width && height && hasContent;
    };
    return cards
      .filter(card => ![...card.querySelectorAll('*')].some(isVisible))
      .map(card => card.previousElementSibling?.textContent);
  });

test('every widget of the gallery is drawn in all its forms, and none complains', async () => {
  const { page, url, errors } = await openPerson({ account: null, width: 1280 });
  page.on('console', message => message.type() === 'warning' && errors.push(message.text()));
  await page.goto(`${url}/gallery/`);
  const widgetLinks = page.getByRole('list').getByRole('link');
  await page.getByRole('radio', { name: 'All forms' }).click();
  const widgetNames = await widgetLinks.allTextContents();
  for (const name of widgetNames) {
    await widgetLinks.getByText(name, { exact: true }).click();
    const forms = page.getByTestId(`all of ${name}`).getByTestId('form');
    await forms.first().waitFor();
    await soon(async () => expect(await findEmptyForms(forms), name).toEqual([]));
    // What lies above the screens is open where its form stands alone.
    const dialogs = forms.filter({ has: page.getByTestId('opens') });
    for (let n = 0; n < (await dialogs.count()); n++) {
      await dialogs.nth(n).locator('xpath=preceding-sibling::*').click();
      await page.locator('[aria-hidden=true]').getByTestId('form').waitFor({ state: 'attached' });
      await page.getByRole('radio', { name: 'All forms' }).click();
    }
    expect(errors, name).toEqual([]);
  }
  // The address keeps the choice.
  await page.reload();
  await page.getByTestId(`all of ${widgetNames.at(-1)}`).waitFor();
});
