/** A scrollable list that shows a few rows at a time, and always stops at a whole row. */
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
  /**
   * Scrolls smoothly until the row with this index is at the top. Runs `onTopRowChange` immediately, because the user
   * may tap a button before the list has stopped scrolling.
   */
  scrollToRow(topRow: number): void;
}

export interface SnapRowsProps {
  rowHeight: number;
  /** The number of visible rows. */
  rows: number;
  /** The number of all rows. */
  rowCount: number;
  /** The index of the row that is at the top when the list opens and whenever `rowCount` changes. */
  topRow: number;
  /** Runs whenever the user scrolls, with the index of the row nearest to the top. */
  onTopRowChange?: (topRow: number) => void;
  /** The rows. Each must be `rowHeight` high and have the style `snapRowStyle`. */
  children: ReactNode;
  ref?: Ref<SnapRowsHandle>;
}

export const snapRowStyle = snapping.rowStyle;

export function SnapRows({ rowHeight, rows, rowCount, topRow, onTopRowChange, children, ref }: SnapRowsProps) {
  const limitTopRow = (row: number) => Math.max(0, Math.min(row, rowCount - rows));
  const offset = limitTopRow(topRow) * rowHeight;
  const [snapProps] = useState(() => snapping.listProps(rowHeight, offset));
  const scrollView = useRef<ScrollViewInstance>(null);
  /**
   * The offset for `topRow`, until the user scrolls. A scroll event with this offset comes from the component itself,
   * not from the user.
   */
  const presetOffset = useRef<number>(undefined);
  /** The `rowCount` for which the list was scrolled to `topRow` last. */
  const positionedRowCount = useRef<number>(undefined);
  const currentOffset = useRef(offset);
  /** The offset to which `scrollToRow` is scrolling. The rows on the way there aren't reported. */
  const targetOffset = useRef<number>(undefined);

  useLayoutEffect(() => {
    // Only when `rowCount` changes: following `topRow` at other times would move the list while the user scrolls.
    if (positionedRowCount.current === rowCount) return;
    positionedRowCount.current = rowCount;
    presetOffset.current = offset;
    targetOffset.current = undefined;
    scrollView.current?.scrollTo({ y: offset, animated: false });
  }, [rowCount, offset]);
  const scrollToRow = (row: number) => {
    targetOffset.current = limitTopRow(row) * rowHeight;
    onTopRowChange?.(limitTopRow(row));
    scrollView.current?.scrollTo({ y: targetOffset.current });
  };
  useImperativeHandle(ref, () => ({ scrollToRow }));
  const scrollByRows = useEffectEvent((rowDelta: number) => {
    const startOffset = targetOffset.current ?? currentOffset.current;
    scrollToRow(Math.round(startOffset / rowHeight) + rowDelta);
  });
  useEffect(() => snapping.onWheel(scrollView.current!, rowHeight, rowDelta => scrollByRows(rowDelta)), [rowHeight]);

  /** Reports the new top row, unless the component itself has scrolled the list. */
  function handleScroll(y: number) {
    const previousOffset = currentOffset.current;
    currentOffset.current = y;
    const isAtPreset = presetOffset.current !== undefined && Math.abs(y - presetOffset.current) < 1;
    if (isAtPreset) return;
    presetOffset.current = undefined;
    const target = targetOffset.current;
    const isApproachingTarget = target !== undefined && Math.abs(y - target) <= Math.abs(previousOffset - target);
    if (isApproachingTarget) return;
    // If the list moves away from the target, the user has taken over.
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
        // Scroll again after the layout, because a phone can't scroll to rows that it hasn't laid out yet.
        onContentSizeChange={() => {
          if (presetOffset.current !== undefined)
            scrollView.current?.scrollTo({ y: presetOffset.current, animated: false });
        }}
        onScrollBeginDrag={() => (targetOffset.current = undefined)}
        onScroll={({ nativeEvent }) => handleScroll(nativeEvent.contentOffset.y)}
      >
        {children}
      </ScrollView>
    </View>
  );
}
