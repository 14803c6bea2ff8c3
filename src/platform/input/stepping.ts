/**
 * What a view needs so that its value can be changed without a finger, step by step. A held key goes on stepping: the value
 * is `settled` when it comes up.
 */
export type Stepping = (stepped: (by: -1 | 1) => void, settled?: () => void) => object;

const arrows: Record<string, -1 | 1 | undefined> = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 };

export const stepping: Stepping = (stepped, settled) => ({
  tabIndex: 0,
  onKeyDown(event: KeyboardEvent) {
    const by = arrows[event.key];
    if (!by) return;
    event.preventDefault();
    stepped(by);
  },
  onKeyUp: ({ key }: KeyboardEvent) => arrows[key] && settled?.(),
  // The key comes up elsewhere.
  onBlur: settled,
});
