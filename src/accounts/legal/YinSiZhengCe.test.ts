import { expect, test, vi } from 'vitest';

import { addListener } from '../../shell/events';
import { mockNavigation } from '../../testing/mocks';
import { YinSiZhengCe } from './YinSiZhengCe';

test('reports the consent checkbox once, when a legal document closes', () => {
  const onConsent = vi.fn<(ticked: boolean) => void>();
  const subscription = addListener('tongYiYinSi', onConsent);
  for (const ticks of [0, 1]) {
    const page = new YinSiZhengCe(mockNavigation<Record<string, unknown>>());
    page.mount();
    if (ticks) page.state.isXuanZhong = true;
    expect(onConsent).toHaveBeenCalledTimes(ticks);
    page.unmount();
    page.unmount();
  }
  subscription.remove();
  expect(onConsent.mock.calls).toEqual([[false], [true]]);
});
