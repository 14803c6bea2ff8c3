/** How a list comes to rest on whole rows: a browser does it by styles, a phone by the list's own properties. */
import type { ScrollViewProps } from 'react-native';

export interface Snapping {
  list(rowHeight: number, startOffset: number): ScrollViewProps;
  /** For every row on which the list may rest. */
  row: object | undefined;
}

export const snapping: Snapping = {
  list: () => ({ style: { scrollSnapType: 'y mandatory', overscrollBehavior: 'contain' } as object }),
  row: { scrollSnapAlign: 'start', userSelect: 'none' },
};
