/** Keeps a browser's keys away from what lies below a dialog or a cover. On a phone the layer above does that by itself. */
export type OutOfReach = (
  below: object | null,
  /** `cover` lies there only for a moment: it leaves a field its focus, for the number typed before may have raised it. */
  by: 'nothing' | 'cover' | 'dialog',
) => (() => void) | undefined;

const isField = (target: unknown) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** The button that had the focus, which it gets back: whoever works with the tab key would have to start at the top. */
let lost: HTMLElement | undefined;

export const outOfReach: OutOfReach = (below, by) => {
  if (!(below instanceof HTMLElement)) return undefined;
  const { activeElement, body } = document;
  const isTyping = isField(activeElement) && below.contains(activeElement);
  if (by !== 'nothing' && !isTyping && below.contains(activeElement)) lost = activeElement as HTMLElement;
  below.inert = by === 'dialog' || (by === 'cover' && !isTyping);
  if (by === 'nothing') {
    if (activeElement === body) lost?.focus({ preventScroll: true });
    lost = undefined;
  }
  if (by !== 'cover') return undefined;
  const left = ({ relatedTarget }: FocusEvent) => void (below.inert = !isField(relatedTarget));
  below.addEventListener('focusout', left);
  return () => below.removeEventListener('focusout', left);
};
