/**
 * A long list of rows whose heights are known: only those near the window are made. It follows the finger at once, where the
 * toolkit's list waits for idle time, of which a page full of live readings may have none.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { ScrollView, type ScrollViewProps, View } from 'react-native';
import { usePageSize } from './usePageSize';

export interface WindowedListProps<T> extends ScrollViewProps {
  items: readonly T[];
  /** It may read watched state. */
  getItemHeight: (item: T) => number;
  /** Gives an element with a key. */
  renderItem: (item: T, index: number) => ReactNode;
}

/** The window moves in steps of this height, so that each makes only a row or a few. */
const scrollStep = 140;
/** So much is made above and below what is to be seen. */
const overscan = 300;

/** Where the window stands over content of that height, in whole steps. `scrolling` goes to the scroll view. */
export function useScrollWindow(contentHeight: number, stepHeight: number) {
  const { height } = usePageSize();
  const [stepIndex, setStepIndex] = useState(0);
  const scrolling: ScrollViewProps = {
    scrollEventThrottle: 16,
    onScroll: event => setStepIndex(Math.max(0, Math.floor(event.nativeEvent.contentOffset.y / stepHeight))),
    keyboardShouldPersistTaps: 'handled',
  };
  // A list that has become shorter may not have moved yet.
  return { start: Math.min(stepIndex * stepHeight, Math.max(0, contentHeight - height)), height, scrolling };
}

/** `children` stand below the rows. */
export const WindowedList = observer(
  <T,>({ items, getItemHeight, renderItem, children, ...ownerScrollProps }: WindowedListProps<T>) => {
    const heights = items.map(item => getItemHeight(item));
    const contentHeight = heights.reduce((sum, one) => sum + one, 0);
    const { start, height, scrolling } = useScrollWindow(contentHeight, scrollStep);
    const rows: ReactNode[] = [];
    let [rowBottom, hiddenHeight] = [0, 0];
    for (let n = 0; n < items.length && rowBottom < start + height + overscan; n++) {
      rowBottom += heights[n]!;
      if (rowBottom > start - overscan) rows.push(renderItem(items[n]!, n));
      else hiddenHeight = rowBottom;
    }
    return (
      <ScrollView {...scrolling} {...ownerScrollProps}>
        <View style={{ height: contentHeight, paddingTop: hiddenHeight }}>{rows}</View>
        {children}
      </ScrollView>
    );
  },
);
