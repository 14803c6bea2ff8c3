/** What a view needs to follow a finger sideways on a page that scrolls up and down. */
export interface Sideways {
  style: object | undefined;
  /** For a view that follows the finger up and down instead, where nothing scrolls. */
  upright: object | undefined;
  /** `cancelled`: the page has taken the finger for scrolling. `stepped`: an arrow key, as -1 or 1. */
  props(cancelled: () => void, stepped: (by: number) => void): object;
}

const arrows: Record<string, number> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

export const sideways: Sideways = {
  style: { touchAction: 'pan-y', cursor: 'pointer' },
  upright: { touchAction: 'none', cursor: 'pointer' },
  props: (cancelled, stepped) => ({
    tabIndex: 0,
    onPointerDown: (event: PointerEvent) => (event.currentTarget as Element).setPointerCapture(event.pointerId),
    onPointerCancel: cancelled,
    onKeyDown(event: KeyboardEvent) {
      const by = arrows[event.key];
      if (!by) return;
      event.preventDefault();
      stepped(by);
    },
  }),
};
