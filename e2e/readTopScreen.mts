/**
 * Runs in the browser page. Returns the texts, the input values and the states of the switches on the topmost screen.
 * If only the tabs are open, the list is empty. Screens below the topmost one are left out, because they may show the
 * same values of the device.
 */
export function readTopScreen(): string[] {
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
