/** A scroll view that doesn't scroll while the user drags a slider or another control inside it. */
import { useRef } from 'react';
import { ScrollView, type ScrollViewProps } from 'react-native';

import { useScrollLock } from '../platform/input/dragHandling';
import { ScrollOffset } from './useRecentlyMoved';

export function AppScrollView({ children, ...props }: ScrollViewProps) {
  const scrollOffset = useRef(0);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      onScroll={({ nativeEvent }) => (scrollOffset.current = nativeEvent.contentOffset.y)}
      {...props}
      // On iOS, `scrollEnabled` takes effect shortly after a drag has begun. Until then, this option keeps a horizontal
      // drag from scrolling the page vertically.
      directionalLockEnabled
      scrollEnabled={!useScrollLock()}
    >
      <ScrollOffset value={scrollOffset}>{children}</ScrollOffset>
    </ScrollView>
  );
}
