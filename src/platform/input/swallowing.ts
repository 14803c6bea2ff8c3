/**
 * For a view that takes touches so that they do nothing at all. A browser makes a click of a touch when the finger is
 * lifted, on whatever lies there by then, and a press takes the focus from the field that has it.
 */
const touches = ['touchstart', 'touchmove', 'touchend'];

const swallow = (event: Event) => {
  event.preventDefault();
  // Who hears only of the touch waits for its click.
  if (event.type !== 'mousedown') event.stopPropagation();
};

export const swallowing: object = {
  ref: (node: HTMLElement | null) =>
    [...touches, 'mousedown'].forEach(name => node?.addEventListener(name, swallow, { passive: false })),
};

/** The click that a browser makes of the press which has just begun, whoever has taken that. */
export function swallowClick(): void {
  const swallowed = new AbortController();
  const { signal } = swallowed;
  const take = (click: Event) => {
    swallow(click);
    swallowed.abort();
  };
  document.addEventListener('click', take, { capture: true, signal });
  // A press that is drawn away gives none.
  document.addEventListener('pointerdown', () => swallowed.abort(), { capture: true, signal });
}

/** For a view that lets a finger scroll what it lies on, but not tap it, however late that is lifted. */
export const swallowingTaps: object = { onTouchStart: swallowClick, onMouseDown: swallowClick };
