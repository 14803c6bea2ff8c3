/** What a view needs to follow a finger on a page that scrolls up and down. A browser decides by itself whose the finger is. */
export interface Holding {
  /** `firm`: the page never gets the finger. */
  style(firm: boolean): object | undefined;
  /** `taken`: the page has taken the finger for scrolling. */
  props(taken: () => void): object;
  /** A finger that comes down now only stops a page that still glides. */
  stopsPage(): boolean;
  /** From now on the finger is the view's own, or it is lifted. */
  held(isHeld: boolean): void;
}

/** Whether a page must stand still, for a view on it has the finger. */
export type UseStill = () => boolean;

let scrolledAt = -Infinity;
document.addEventListener('scroll', () => (scrolledAt = performance.now()), true);
/** Longer than the ms from one step of a gliding page to the next. */
const step = 100;

// A field selects its text anew when a slider changes that, and whoever follows the finger would lose it at this event.
document.addEventListener('select', event => event.stopPropagation(), true);

export const holding: Holding = {
  style: firm => ({ touchAction: firm ? 'none' : 'pan-y' }),
  props: taken => ({
    onPointerDown: (event: PointerEvent) => (event.currentTarget as Element).setPointerCapture(event.pointerId),
    onPointerCancel: taken,
  }),
  stopsPage: () => performance.now() - scrolledAt < step,
  held: () => undefined,
};

export const useStill: UseStill = () => false;
