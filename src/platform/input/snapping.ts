/** How a list comes to rest on whole rows: a browser does it by styles, a phone by the list's own properties. */
import type { ScrollViewInstance, ScrollViewProps } from 'react-native';

export interface Snapping {
  list(rowHeight: number, startOffset: number): ScrollViewProps;
  /** For every row on which the list may rest. */
  row: object | undefined;
  /** A notch of a mouse's wheel turns by one row. Until the returned function is called. */
  onWheel(list: ScrollViewInstance, rowHeight: number, turnBy: (rows: number) => void): () => void;
}

/** The fewest points that a notch scrolls; desks differ up to 120. A trackpad begins with less. */
const notch = 4;
/** After so many ms without the wheel, a movement begins. */
const pause = 150;

export const snapping: Snapping = {
  list: () => ({
    // A browser's tab key also stops at what scrolls, but the wheel around it has the focus and the arrow keys.
    tabIndex: -1,
    style: { scrollSnapType: 'y mandatory', overscrollBehavior: 'contain' } as object,
  }),
  row: { scrollSnapAlign: 'start', userSelect: 'none' },
  onWheel(list, rowHeight, turnBy) {
    const node = list.getScrollableNode() as unknown as HTMLElement;
    /** Of a row that is not full yet. */
    let begun = 0;
    let last = -Infinity;
    const turned = (event: WheelEvent) => {
      event.preventDefault();
      const { deltaY, timeStamp } = event;
      const begins = timeStamp - last > pause && Math.abs(deltaY) >= notch;
      last = timeStamp;
      begun = begins ? Math.sign(deltaY) : begun + Math.max(-1, Math.min(deltaY / rowHeight, 1));
      const rows = Math.trunc(begun);
      begun -= rows;
      if (rows) turnBy(rows);
    };
    node.addEventListener('wheel', turned, { passive: false });
    return () => node.removeEventListener('wheel', turned);
  },
};
