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
  turnTo(topRow: number): void;
}

export interface SnapRowsProps {
  rowHeight: number;
  /** How many are in sight. */
  rows: number;
  /** How many there are. */
  count: number;
  /** Stands at the top when the list opens, and again whenever `count` changes; as far as the list can scroll. */
  topRow: number;
  /** The row nearest to the top, at every step of a movement that the user made. */
  onMoved?: (topRow: number) => void;
  /** Each is `rowHeight` high and has the style `snapRow`. */
  children: ReactNode;
  ref?: Ref<SnapRowsHandle>;
}

export const snapRow = snapping.row;

export function SnapRows({ rowHeight, rows, count, topRow, onMoved, children, ref }: SnapRowsProps) {
  const possible = (row: number) => Math.max(0, Math.min(row, count - rows));
  const offset = possible(topRow) * rowHeight;
  const [snaps] = useState(() => snapping.list(rowHeight, offset));
  const list = useRef<ScrollViewInstance>(null);
  /** Where the list has put itself, until the user moves it. Its own scrolling raises events too. */
  const placedAt = useRef<number>(undefined);
  const placedFor = useRef<number>(undefined);
  const now = useRef(offset);
  /** Where `turnTo` has sent the list. The rows on its way there are nobody's choice. */
  const goal = useRef<number>(undefined);

  useLayoutEffect(() => {
    // Following `topRow` at other times would pull the list from under the finger.
    if (placedFor.current === count) return;
    placedFor.current = count;
    placedAt.current = offset;
    goal.current = undefined;
    list.current?.scrollTo({ y: offset, animated: false });
  }, [count, offset]);
  const turnTo = (row: number) => {
    goal.current = possible(row) * rowHeight;
    onMoved?.(possible(row));
    list.current?.scrollTo({ y: goal.current });
  };
  useImperativeHandle(ref, () => ({ turnTo }));
  const turnBy = useEffectEvent((by: number) => turnTo(Math.round((goal.current ?? now.current) / rowHeight) + by));
  useEffect(() => snapping.onWheel(list.current!, rowHeight, by => turnBy(by)), [rowHeight]);

  function scrolledTo(y: number) {
    const before = now.current;
    now.current = y;
    if (placedAt.current !== undefined && Math.abs(y - placedAt.current) < 1) return;
    placedAt.current = undefined;
    if (goal.current !== undefined && Math.abs(y - goal.current) <= Math.abs(before - goal.current)) return;
    goal.current = undefined;
    onMoved?.(possible(Math.round(y / rowHeight)));
  }

  return (
    <View style={{ height: rows * rowHeight }}>
      <ScrollView
        {...snaps}
        ref={list}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={16}
        // A phone can't scroll to rows that it has not laid out yet.
        onContentSizeChange={() => {
          if (placedAt.current !== undefined) list.current?.scrollTo({ y: placedAt.current, animated: false });
        }}
        onScrollBeginDrag={() => (goal.current = undefined)}
        onScroll={({ nativeEvent }) => scrolledTo(nativeEvent.contentOffset.y)}
      >
        {children}
      </ScrollView>
    </View>
  );
}
