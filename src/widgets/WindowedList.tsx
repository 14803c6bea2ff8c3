/**
 * A long list of rows whose heights are known: only those near the window are made. It follows the finger at once, where the
 * toolkit's list waits for idle time, of which a page full of live readings may have none.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useState } from 'react';
import { ScrollView, type ScrollViewProps, View } from 'react-native';
import { useColumn } from './column';

export interface WindowedListProps<T> extends ScrollViewProps {
  items: readonly T[];
  /** It may read watched state. */
  heightOf: (item: T) => number;
  /** Gives an element with a key. */
  row: (item: T, index: number) => ReactNode;
}

/** The window moves in steps of this height, so that each makes only a row or a few. */
const step = 140;
/** So much is made above and below what is to be seen. */
const margin = 300;

/** Where the window stands over content of that height, in whole steps. `scrolling` goes to the scroll view. */
export function useScrollWindow(full: number, stepHeight: number) {
  const { height } = useColumn();
  const [at, setAt] = useState(0);
  const scrolling: ScrollViewProps = {
    scrollEventThrottle: 16,
    onScroll: event => setAt(Math.max(0, Math.floor(event.nativeEvent.contentOffset.y / stepHeight))),
    keyboardShouldPersistTaps: 'handled',
  };
  // A list that has become shorter may not have moved yet.
  return { start: Math.min(at * stepHeight, Math.max(0, full - height)), height, scrolling };
}

/** `children` stand below the rows. */
export const WindowedList = observer(<T,>({ items, heightOf, row, children, ...scroll }: WindowedListProps<T>) => {
  const heights = items.map(item => heightOf(item));
  const full = heights.reduce((sum, one) => sum + one, 0);
  const { start, height, scrolling } = useScrollWindow(full, step);
  const rows: ReactNode[] = [];
  let [top, above] = [0, 0];
  for (let n = 0; n < items.length && top < start + height + margin; n++) {
    top += heights[n]!;
    if (top > start - margin) rows.push(row(items[n]!, n));
    else above = top;
  }
  return (
    <ScrollView {...scrolling} {...scroll}>
      <View style={{ height: full, paddingTop: above }}>{rows}</View>
      {children}
    </ScrollView>
  );
});
