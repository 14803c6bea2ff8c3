import { expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { testPlace } from '../../testing/desk';
import { YinSiZhengCe } from './YinSiZhengCe';

test('a legal page tells its tick once, when it closes', () => {
  const told = vi.fn<(ticked: boolean) => void>();
  const subscription = addListener('tongYiYinSi', told);
  for (const ticks of [0, 1]) {
    const page = new YinSiZhengCe(testPlace<Record<string, unknown>>());
    page.begin();
    if (ticks) page.state.isXuanZhong = true;
    expect(told).toHaveBeenCalledTimes(ticks);
    page.end();
    page.end();
  }
  subscription.remove();
  expect(told.mock.calls).toEqual([[false], [true]]);
});
