/** Runs in the page. */

/** The texts and the switches of the screen in front. The tiles beneath it, above the tabs, hear the device too. */
export function look(): string[] {
  const beneath = document.querySelector('[data-testid^=tab-]')?.closest('[aria-hidden=true]');
  if (!beneath) return [];
  const inFront = [...document.querySelectorAll('#root *')].filter(element => !beneath.contains(element));
  return inFront.flatMap(element => [
    ...[...element.childNodes].flatMap(node => node.nodeValue ?? []),
    ...(element instanceof HTMLInputElement ? [element.value] : []),
    ...(element.ariaChecked ? [`${element.ariaLabel}: ${element.ariaChecked}`] : []),
  ]);
}
