/** How a list comes to rest on whole rows. */
import type { Snapping } from './snapping';

export const snapping = {
  listProps: (rowHeight, startOffset) => ({
    snapToInterval: rowHeight,
    contentOffset: { x: 0, y: startOffset },
    decelerationRate: 'fast',
    bounces: false,
    overScrollMode: 'never',
    nestedScrollEnabled: true,
    automaticallyAdjustContentInsets: false,
    contentInsetAdjustmentBehavior: 'never',
  }),
  rowProps: undefined,
  onWheel: () => () => undefined,
} satisfies Snapping;
