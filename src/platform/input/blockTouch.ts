/**
 * Blocks touches on a view, so that they have no effect at all. Without this, a browser turns each touch into a click
 * on the element that is below the finger when it is lifted, and a press takes the focus from a text field.
 */

const touchEvents = ['touchstart', 'touchmove', 'touchend'];

const blockEvent = (event: Event) => {
  event.preventDefault();
  // A blocked touch causes no click, so hide it from listeners that would wait for one. A mouse press still causes a
  // click.
  if (event.type !== 'mousedown') event.stopPropagation();
};

export const blockTouchProps: object = {
  ref: (node: HTMLElement | null) =>
    [...touchEvents, 'mousedown'].forEach(name => node?.addEventListener(name, blockEvent, { passive: false })),
};

/** Blocks the click that will follow the current press, no matter which view has handled the press. */
export function suppressNextClick(): void {
  const listening = new AbortController();
  const { signal } = listening;
  const blockClick = (click: Event) => {
    blockEvent(click);
    listening.abort();
  };
  document.addEventListener('click', blockClick, { capture: true, signal });
  // If the press becomes a drag, no click follows. Stop waiting for it at the next press.
  document.addEventListener('pointerdown', () => listening.abort(), { capture: true, signal });
}

/**
 * For a transparent view above scrollable content: the user can still scroll the content, but not tap it, no matter how
 * long the finger stays down.
 */
export const blockTapProps: object = { onTouchStart: suppressNextClick, onMouseDown: suppressNextClick };
