/** Browser test of the gallery, a web page for developers that shows each widget in many variants. */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';

import { waitFor } from '../openApp.mts';
import { openAppWithInput } from '../openAppWithInput.mts';

/** Returns the titles of the variants that show nothing: no text, no image and no background. */
const findEmptyVariants = (variants: Locator) =>
  variants.evaluateAll(cards => {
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

test('the gallery shows every widget in all its variants, without errors or warnings', async () => {
  const { page, url, errors } = await openAppWithInput({ account: null, width: 1280 });
  page.on('console', message => {
    if (message.type() === 'warning') errors.push(message.text());
  });
  await page.goto(`${url}/gallery/`);
  const widgetLinks = page.getByRole('list').getByRole('link');
  await page.getByRole('radio', { name: 'All variants' }).click();
  const widgetNames = await widgetLinks.allTextContents();
  for (const name of widgetNames) {
    await widgetLinks.getByText(name, { exact: true }).click();
    const variants = page.getByTestId(`all of ${name}`).getByTestId('variant');
    await variants.first().waitFor();
    await waitFor(async () => expect(await findEmptyVariants(variants), name).toEqual([]));
    // Dialogs are closed in this list. A click on a variant's title shows the variant alone, with the dialog open.
    const dialogs = variants.filter({ has: page.getByTestId('open-button') });
    for (let n = 0; n < (await dialogs.count()); n++) {
      await dialogs.nth(n).locator('xpath=preceding-sibling::*').click();
      await page.locator('[aria-hidden=true]').getByTestId('variant').waitFor({ state: 'attached' });
      await page.getByRole('radio', { name: 'All variants' }).click();
    }
    expect(errors, name).toEqual([]);
  }
  // The URL contains the selected widget, so it is still selected after a reload.
  await page.reload();
  await page.getByTestId(`all of ${widgetNames.at(-1)}`).waitFor();
});
