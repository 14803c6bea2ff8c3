/** Lets a list stop only at whole rows. */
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
  rowStyle: undefined,
  onWheel: () => () => undefined,
} satisfies Snapping;
