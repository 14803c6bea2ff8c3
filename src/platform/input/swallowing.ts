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
