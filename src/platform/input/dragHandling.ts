/** What a view needs to follow a finger on a page that scrolls up and down. A browser decides by itself whose the finger is. */
export interface DragHandling {
  /** `firm`: the page never gets the finger. */
  style(neverScrolls: boolean): object | undefined;
  /** `taken`: the page has taken the finger for scrolling. */
  props(onScrollStart: () => void): object;
  /** A finger that comes down now only stops a page that still glides. */
  isStoppingScroll(): boolean;
  /** From now on the finger is the view's own, or it is lifted. */
  setDragging(isDragging: boolean): void;
}

/** Whether a page must stand still, for a view on it has the finger. */
export type UseScrollLock = () => boolean;

let lastScrollTime = -Infinity;
document.addEventListener('scroll', () => (lastScrollTime = performance.now()), true);
/** Longer than the ms from one step of a gliding page to the next. */
const maxScrollEventGap = 100;

// A field selects its text anew when a slider changes that, and whoever follows the finger would lose it at this event.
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
