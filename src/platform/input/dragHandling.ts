/**
 * Lets a view, such as a slider, follow the finger on a page that scrolls up and down. A browser decides by the style
 * `touchAction` whether the view or the page gets a touch.
 */
export interface DragHandling {
  /** `neverScrolls`: a touch on the view never scrolls the page. */
  style(neverScrolls: boolean): object | undefined;
  /** `onScrollStart` runs when the page takes over the touch for scrolling. */
  props(onScrollStart: () => void): object;
  /** Whether the page is still moving, so that a touch that starts now only stops it. */
  isStoppingScroll(): boolean;
  /** Reports that the view follows the finger from now on, or that the finger was lifted. */
  setDragging(isDragging: boolean): void;
}

/** Whether pages must not scroll because a view follows the finger. */
export type UseScrollLock = () => boolean;

let lastScrollTime = -Infinity;
document.addEventListener('scroll', () => (lastScrollTime = performance.now()), true);
/** The longest time between two scroll events while a page is moving, in ms. */
const maxScrollEventGap = 100;

// When a slider changes the value of a text field, the field selects its text again. React Native for Web would end the
// drag at this event.
document.addEventListener('select', event => event.stopPropagation(), true);

export const dragHandling: DragHandling = {
  style: neverScrolls => ({ touchAction: neverScrolls ? 'none' : 'pan-y' }),
  props: onScrollStart => ({
    onPointerDown: (event: PointerEvent) => (event.currentTarget as Element).setPointerCapture(event.pointerId),
    onPointerCancel: onScrollStart,
  }),
  isStoppingScroll: () => performance.now() - lastScrollTime < maxScrollEventGap,
  setDragging: () => undefined,
};

export const useScrollLock: UseScrollLock = () => false;
