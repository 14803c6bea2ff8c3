/** Runs in the page. */

/** The texts and the switches of the screen in front. Those beneath it, down to the list's tiles, hear the device too. */
export function look(): string[] {
  const tabs = document.querySelector('[data-testid^=tab-]')?.closest('[aria-hidden=true]');
  if (!tabs) return [];
  const screensBelow = [...tabs.parentElement!.parentElement!.children].slice(0, -1);
  const frontElements = [...document.querySelectorAll('#root *')].filter(
    element => !screensBelow.some(screen => screen.contains(element)),
  );
  return frontElements.flatMap(element => [
    ...[...element.childNodes].flatMap(node => node.nodeValue ?? []),
    ...(element instanceof HTMLInputElement ? [element.value] : []),
    ...(element.ariaChecked ? [`${element.ariaLabel}: ${element.ariaChecked}`] : []),
  ]);
}
