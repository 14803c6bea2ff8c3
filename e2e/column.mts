/** Runs in the page: all that is drawn, if only in part, beside the app's own column. */
export function besideColumn(): string[] {
  const column = document.querySelector('[data-testid=column]')!;
  const { left, right } = column.getBoundingClientRect();
  /** What scrolls sideways goes on beyond its edges; but the pages of a pager must each fit. */
  const scrollerOf = (element: Element) => {
    for (let at = element.parentElement!; at !== column; at = at.parentElement!)
      if (/auto|scroll/.test(getComputedStyle(at).overflowX) && at.scrollWidth > at.clientWidth) return at;
  };
  return [...column.querySelectorAll('*')].flatMap(element => {
    const box = element.getBoundingClientRect();
    if (!box.width || !box.height || !element.checkVisibility({ opacityProperty: true })) return [];
    const scroller = scrollerOf(element);
    const isPage = getComputedStyle(element).scrollSnapAlign !== 'none';
    const fits = scroller
      ? !isPage || box.width < scroller.clientWidth + 1
      : box.left > left - 1 && box.right < right + 1;
    const name = element.getAttribute('data-testid') ?? element.getAttribute('aria-label') ?? element.textContent;
    return fits ? [] : `${element.tagName} "${name?.slice(0, 40)}" from ${box.left} to ${box.right}`;
  });
}
