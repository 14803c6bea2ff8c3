/** What scrolls, and may have a slider on it: it stands still while a finger has that. */
import { useRef } from 'react';
import { ScrollView, type ScrollViewProps } from 'react-native';

import { useStill } from '../platform/input/holding';
import { ScrolledBy } from './settling';

export function Scrolling({ children, ...props }: ScrollViewProps) {
  const by = useRef(0);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      scrollEventThrottle={16}
      onScroll={({ nativeEvent }) => (by.current = nativeEvent.contentOffset.y)}
      {...props}
      // Until an iPhone's page has heard of the finger it still doesn't follow one that goes straight across.
      directionalLockEnabled
      scrollEnabled={!useStill()}
    >
      <ScrolledBy value={by}>{children}</ScrolledBy>
    </ScrollView>
  );
}
