/** What scrolls, and may have a slider on it: it stands still while a finger has that. */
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
      // Until an iPhone's page has heard of the finger it still doesn't follow one that goes straight across.
      directionalLockEnabled
      scrollEnabled={!useScrollLock()}
    >
      <ScrollOffset value={scrollOffset}>{children}</ScrollOffset>
    </ScrollView>
  );
}
