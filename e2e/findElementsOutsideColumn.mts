/**
 * Runs in the browser page. The app is shown in a column in the middle of a wide window. Returns a description of each
 * visible element that reaches beyond this column.
 */
export function findElementsOutsideColumn(): string[] {
  const column = document.querySelector('[data-testid=column]')!;
  const { left, right } = column.getBoundingClientRect();
  /** The nearest ancestor that scrolls horizontally. Its content may be wider than the column. */
  const findScrollContainer = (element: Element) => {
    for (let ancestor = element.parentElement!; ancestor !== column; ancestor = ancestor.parentElement!)
      if (/auto|scroll/.test(getComputedStyle(ancestor).overflowX) && ancestor.scrollWidth > ancestor.clientWidth)
        return ancestor;
  };
  const doesFit = (element: Element) => {
    const box = element.getBoundingClientRect();
    const scrollContainer = findScrollContainer(element);
    if (!scrollContainer) return box.left > left - 1 && box.right < right + 1;
    // Each page of a horizontal pager must be as narrow as the pager. Other content may be wider.
    const isPagerPage = getComputedStyle(element).scrollSnapAlign !== 'none';
    return !isPagerPage || box.width < scrollContainer.clientWidth + 1;
  };
  return [...column.querySelectorAll('*')].flatMap(element => {
    const box = element.getBoundingClientRect();
    const isVisible = box.width > 0 && box.height > 0 && element.checkVisibility({ opacityProperty: true });
    if (!isVisible || doesFit(element)) return [];
    const name = element.getAttribute('data-testid') ?? element.getAttribute('aria-label') ?? element.textContent;
    return `${element.tagName} "${name?.slice(0, 40)}" from ${box.left} to ${box.right}`;
  });
}
