/** What a view needs so that its value can be changed without a finger, step by step. */
export type Stepping = (stepped: (by: -1 | 1) => void) => object;

const arrows: Record<string, -1 | 1 | undefined> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

export const stepping: Stepping = stepped => ({
  tabIndex: 0,
  onKeyDown(event: KeyboardEvent) {
    const by = arrows[event.key];
    if (!by) return;
    event.preventDefault();
    stepped(by);
  },
});
