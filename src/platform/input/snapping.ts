/** How a list comes to rest on whole rows: a browser does it by styles, a phone by the list's own properties. */
import type { ScrollViewInstance, ScrollViewProps } from 'react-native';

export interface Snapping {
  listProps(rowHeight: number, startOffset: number): ScrollViewProps;
  /** For every row on which the list may rest. */
  rowProps: object | undefined;
  /** A notch of a mouse's wheel turns by one row. Until the returned function is called. */
  onWheel(list: ScrollViewInstance, rowHeight: number, scrollByRows: (rows: number) => void): () => void;
}

/** The fewest points that a notch scrolls; desks differ up to 120. A trackpad begins with less. */
const minNotchDelta = 4;
/** After so many ms without the wheel, a movement begins. */
const minWheelPause = 150;

export const snapping: Snapping = {
  listProps: () => ({
    // A browser's tab key also stops at what scrolls, but the wheel around it has the focus and the arrow keys.
    tabIndex: -1,
    style: { scrollSnapType: 'y mandatory', overscrollBehavior: 'contain' } as object,
  }),
  rowProps: { scrollSnapAlign: 'start', userSelect: 'none' },
  onWheel(list, rowHeight, scrollByRows) {
    const element = list.getScrollableNode() as unknown as HTMLElement;
    /** Of a row that is not full yet. */
    let partialRow = 0;
    let lastWheelTime = -Infinity;
    const handleWheel = (event: WheelEvent) => {
      event.preventDefault();
      const { deltaY, timeStamp } = event;
      const isNewMovement = timeStamp - lastWheelTime > minWheelPause && Math.abs(deltaY) >= minNotchDelta;
      lastWheelTime = timeStamp;
      partialRow = isNewMovement ? Math.sign(deltaY) : partialRow + Math.max(-1, Math.min(deltaY / rowHeight, 1));
      const rows = Math.trunc(partialRow);
      partialRow -= rows;
      if (rows) scrollByRows(rows);
    };
    element.addEventListener('wheel', handleWheel, { passive: false });
    return () => element.removeEventListener('wheel', handleWheel);
  },
};
