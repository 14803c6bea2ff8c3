/** Runs in the page: all that is drawn, if only in part, beside the app's own column. */
export function besideColumn(): string[] {
  const column = document.querySelector('[data-testid=column]')!;
  const { left, right } = column.getBoundingClientRect();
  /** What scrolls sideways goes on beyond its edges; but the pages of a pager must each fit. */
  const findScrollContainer = (element: Element) => {
    for (let ancestor = element.parentElement!; ancestor !== column; ancestor = ancestor.parentElement!)
      if (/auto|scroll/.test(getComputedStyle(ancestor).overflowX) && ancestor.scrollWidth > ancestor.clientWidth)
        return ancestor;
  };
  return [...column.querySelectorAll('*')].flatMap(element => {
    const box = element.getBoundingClientRect();
    if (!box.width || !box.height || !element.checkVisibility({ opacityProperty: true })) return [];
    const scrollContainer = findScrollContainer(element);
    const isPage = getComputedStyle(element).scrollSnapAlign !== 'none';
    const fits = scrollContainer
      ? !isPage || box.width < scrollContainer.clientWidth + 1
      : box.left > left - 1 && box.right < right + 1;
    const name = element.getAttribute('data-testid') ?? element.getAttribute('aria-label') ?? element.textContent;
    return fits ? [] : `${element.tagName} "${name?.slice(0, 40)}" from ${box.left} to ${box.right}`;
  });
}
