/**
 * A long list that renders only the rows near the visible part. The height of every row must be known. React Native's
 * own list isn't used because it renders new rows only while the app is idle, and a screen with live readings is rarely
 * idle.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { ScrollView, type ScrollViewProps, View } from 'react-native';
import { usePageSize } from './usePageSize';

export interface WindowedListProps<T> extends ScrollViewProps {
  items: readonly T[];
  /** May read MobX state. The list is updated when that state changes. */
  getItemHeight: (item: T) => number;
  /** Returns an element with a key. */
  renderItem: (item: T, index: number) => ReactNode;
}

/** The height of the steps in which the rendered part moves, in points. Each step adds only a few rows. */
const scrollStep = 140;
/** How far above and below the visible part the list still renders rows, in points. */
const overscan = 300;

/**
 * Returns roughly which part of a scroll view's content is visible: it begins at `start` and is `height` high, in
 * points. `start` changes in steps of `stepHeight`, so that the component isn't rendered again for each small movement.
 * Spread the returned `scrolling` into the props of the scroll view.
 */
export function useScrollWindow(contentHeight: number, stepHeight: number) {
  const { height } = usePageSize();
  const [stepIndex, setStepIndex] = useState(0);
  const scrolling: ScrollViewProps = {
    scrollEventThrottle: 16,
    onScroll: event => setStepIndex(Math.max(0, Math.floor(event.nativeEvent.contentOffset.y / stepHeight))),
    keyboardShouldPersistTaps: 'handled',
  };
  // After the content has become shorter, the last known scroll position may be beyond its end.
  const maxStart = Math.max(0, contentHeight - height);
  return { start: Math.min(stepIndex * stepHeight, maxStart), height, scrolling };
}

/** The `children` are shown below the rows. */
export const WindowedList = observer(
  <T,>({ items, getItemHeight, renderItem, children, ...scrollViewProps }: WindowedListProps<T>) => {
    const heights = items.map(item => getItemHeight(item));
    const contentHeight = heights.reduce((sum, itemHeight) => sum + itemHeight, 0);
    const { start, height, scrolling } = useScrollWindow(contentHeight, scrollStep);
    const renderedTop = start - overscan;
    const renderedBottom = start + height + overscan;
    const rows: ReactNode[] = [];
    let heightAboveRows = 0;
    let rowBottom = 0;
    for (let n = 0; n < items.length && rowBottom < renderedBottom; n++) {
      rowBottom += heights[n]!;
      if (rowBottom > renderedTop) rows.push(renderItem(items[n]!, n));
      else heightAboveRows = rowBottom;
    }
    return (
      <ScrollView {...scrolling} {...scrollViewProps}>
        <View style={{ height: contentHeight, paddingTop: heightAboveRows }}>{rows}</View>
        {children}
      </ScrollView>
    );
  },
);
