/** A window of a few rows onto a longer list, which opens at a given row and always rests on whole ones. */
import {
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { ScrollView, type ScrollViewInstance, View } from 'react-native';

import { snapping } from '../../platform/input/snapping';

export interface SnapRowsHandle {
  /** It is reported at once: a button may be tapped before the list has glided there. */
  scrollToRow(topRow: number): void;
}

export interface SnapRowsProps {
  rowHeight: number;
  /** How many are in sight. */
  rows: number;
  /** How many there are. */
  rowCount: number;
  /** Stands at the top when the list opens, and again whenever `count` changes; as far as the list can scroll. */
  topRow: number;
  /** The row nearest to the top, at every step of a movement that the user made. */
  onTopRowChange?: (topRow: number) => void;
  /** Each is `rowHeight` high and has the style `snapRow`. */
  children: ReactNode;
  ref?: Ref<SnapRowsHandle>;
}

export const snapRowStyle = snapping.rowProps;

export function SnapRows({ rowHeight, rows, rowCount, topRow, onTopRowChange, children, ref }: SnapRowsProps) {
  const limitTopRow = (row: number) => Math.max(0, Math.min(row, rowCount - rows));
  const offset = limitTopRow(topRow) * rowHeight;
  const [snapProps] = useState(() => snapping.listProps(rowHeight, offset));
  const scrollView = useRef<ScrollViewInstance>(null);
  /** Where the list has put itself, until the user moves it. Its own scrolling raises events too. */
  const ownOffset = useRef<number>(undefined);
  const positionedRowCount = useRef<number>(undefined);
  const currentOffset = useRef(offset);
  /** Where `turnTo` has sent the list. The rows on its way there are nobody's choice. */
  const targetOffset = useRef<number>(undefined);

  useLayoutEffect(() => {
    // Following `topRow` at other times would pull the list from under the finger.
    if (positionedRowCount.current === rowCount) return;
    positionedRowCount.current = rowCount;
    ownOffset.current = offset;
    targetOffset.current = undefined;
    scrollView.current?.scrollTo({ y: offset, animated: false });
  }, [rowCount, offset]);
  const scrollToRow = (row: number) => {
    targetOffset.current = limitTopRow(row) * rowHeight;
    onTopRowChange?.(limitTopRow(row));
    scrollView.current?.scrollTo({ y: targetOffset.current });
  };
  useImperativeHandle(ref, () => ({ scrollToRow }));
  const scrollByRows = useEffectEvent((rowDelta: number) =>
    scrollToRow(Math.round((targetOffset.current ?? currentOffset.current) / rowHeight) + rowDelta),
  );
  useEffect(() => snapping.onWheel(scrollView.current!, rowHeight, rowDelta => scrollByRows(rowDelta)), [rowHeight]);

  function handleScroll(y: number) {
    const previousOffset = currentOffset.current;
    currentOffset.current = y;
    if (ownOffset.current !== undefined && Math.abs(y - ownOffset.current) < 1) return;
    ownOffset.current = undefined;
    if (
      targetOffset.current !== undefined &&
      Math.abs(y - targetOffset.current) <= Math.abs(previousOffset - targetOffset.current)
    )
      return;
    targetOffset.current = undefined;
    onTopRowChange?.(limitTopRow(Math.round(y / rowHeight)));
  }

  return (
    <View style={{ height: rows * rowHeight }}>
      <ScrollView
        {...snapProps}
        ref={scrollView}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={16}
        // A phone can't scroll to rows that it has not laid out yet.
        onContentSizeChange={() => {
          if (ownOffset.current !== undefined) scrollView.current?.scrollTo({ y: ownOffset.current, animated: false });
        }}
        onScrollBeginDrag={() => (targetOffset.current = undefined)}
        onScroll={({ nativeEvent }) => handleScroll(nativeEvent.contentOffset.y)}
      >
        {children}
      </ScrollView>
    </View>
  );
}
