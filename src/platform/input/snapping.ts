/** Lets a list stop only at whole rows. Browsers do this with styles, phones with props of the list. */
import type { ScrollViewInstance, ScrollViewProps } from 'react-native';

export interface Snapping {
  listProps(rowHeight: number, startOffset: number): ScrollViewProps;
  /** The style of every row at which the list may stop. */
  rowStyle: object | undefined;
  /** Makes each notch of a mouse wheel scroll by one row. Returns a function that ends this. */
  onWheel(list: ScrollViewInstance, rowHeight: number, scrollByRows: (rows: number) => void): () => void;
}

/**
 * The shortest distance that one notch of a mouse wheel scrolls, in pixels. On some systems, a notch scrolls by up to
 * 120. A trackpad starts with smaller steps.
 */
const minNotchDelta = 4;
/** The pause after which a wheel event starts a new movement, in ms. */
const minWheelPause = 150;

export const snapping: Snapping = {
  listProps: () => ({
    // Keep the tab key from stopping at the scrolling list. The element around the list has the focus and handles the
    // arrow keys.
    tabIndex: -1,
    style: { scrollSnapType: 'y mandatory', overscrollBehavior: 'contain' } as object,
  }),
  rowStyle: { scrollSnapAlign: 'start', userSelect: 'none' },
  onWheel(list, rowHeight, scrollByRows) {
    const element = list.getScrollableNode() as unknown as HTMLElement;
    /** How far the user has scrolled since the last whole row, as a part of a row. */
    let partialRow = 0;
    let lastWheelTime = -Infinity;
    const handleWheel = (event: WheelEvent) => {
      event.preventDefault();
      const { deltaY, timeStamp } = event;
      const isNewMovement = timeStamp - lastWheelTime > minWheelPause && Math.abs(deltaY) >= minNotchDelta;
      lastWheelTime = timeStamp;
      // A movement starts with a whole row, even if the wheel's notch is smaller.
      if (isNewMovement) partialRow = Math.sign(deltaY);
      else partialRow += Math.max(-1, Math.min(deltaY / rowHeight, 1));
      const rows = Math.trunc(partialRow);
      partialRow -= rows;
      if (rows) scrollByRows(rows);
    };
    element.addEventListener('wheel', handleWheel, { passive: false });
    return () => element.removeEventListener('wheel', handleWheel);
  },
};
