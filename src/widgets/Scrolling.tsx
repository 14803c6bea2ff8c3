/** What scrolls, and may have a slider on it: it stands still while a finger has that. */
import { ScrollView, type ScrollViewProps } from 'react-native';

import { useStill } from '../platform/input/holding';

export const Scrolling = (props: ScrollViewProps) => (
  <ScrollView
    keyboardShouldPersistTaps="handled"
    {...props}
    // Until an iPhone's page has heard of the finger it still doesn't follow one that goes straight across.
    directionalLockEnabled
    scrollEnabled={!useStill()}
  />
);
