/**
 * For a view that takes touches so that they do nothing at all. A browser makes a click of a touch when the finger is
 * lifted, on whatever lies there by then, and a press takes the focus from the field that has it.
 */
const touchEvents = ['touchstart', 'touchmove', 'touchend'];

const blockEvent = (event: Event) => {
  event.preventDefault();
  // Who hears only of the touch waits for its click.
  if (event.type !== 'mousedown') event.stopPropagation();
};

export const blockTouchProps: object = {
  ref: (node: HTMLElement | null) =>
    [...touchEvents, 'mousedown'].forEach(name => node?.addEventListener(name, blockEvent, { passive: false })),
};

/** The click that a browser makes of the press which has just begun, whoever has taken that. */
export function suppressNextClick(): void {
  const listening = new AbortController();
  const { signal } = listening;
  const blockClick = (click: Event) => {
    blockEvent(click);
    listening.abort();
  };
  document.addEventListener('click', blockClick, { capture: true, signal });
  // A press that is drawn away gives none.
  document.addEventListener('pointerdown', () => listening.abort(), { capture: true, signal });
}

/** For a view that lets a finger scroll what it lies on, but not tap it, however late that is lifted. */
export const blockTapProps: object = { onTouchStart: suppressNextClick, onMouseDown: suppressNextClick };
