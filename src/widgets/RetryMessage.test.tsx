import { act, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { expect, test, vi } from 'vitest';

import { ScreenKeyContext } from './overlay/Overlay';
import { openScreens } from './overlay/overlays';
import { activeShields, stopIgnoringTaps } from './overlay/shield';
import { RetryMessage } from './RetryMessage';

test.each([
  ['in front', true],
  ['covered by another one', false],
])('taps are ignored for a moment when the message moves the rows of a screen that is %s', (_, isInFront) => {
  vi.useFakeTimers();
  stopIgnoringTaps('change');
  runInAction(() => (openScreens.front = isInFront ? 'list' : 'editor'));
  const areTapsIgnored = () => activeShields.has('change');
  const { unmount } = render(
    <ScreenKeyContext value="list">
      <RetryMessage />
    </ScreenKeyContext>,
  );
  expect(areTapsIgnored()).toBe(isInFront);
  act(() => void vi.advanceTimersByTime(400));
  expect(areTapsIgnored()).toBe(false);
  unmount();
  expect(areTapsIgnored()).toBe(isInFront);
});
