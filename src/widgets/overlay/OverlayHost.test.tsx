import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { onBackKey } from '../../platform/backKey';
import { Overlay } from './Overlay';
import { OverlayHost } from './OverlayHost';
import { Text } from '../Text';

test('the back key reaches a dialog before the screens below, and them when it has gone', () => {
  const dialog = vi.fn();
  const screen = vi.fn(() => true);
  const host = (visible: boolean) => (
    <OverlayHost>
      <Overlay visible={visible} onBack={dialog}>
        <Text>Sure?</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender } = render(host(false));
  // The navigation tree comes after the host, and anew at every sign-in.
  const leave = onBackKey(screen);
  const pressBack = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  rerender(host(true));
  pressBack();
  expect([dialog.mock.calls.length, screen.mock.calls.length]).toEqual([1, 0]);
  rerender(host(false));
  pressBack();
  expect([dialog.mock.calls.length, screen.mock.calls.length]).toEqual([1, 1]);
  leave();
});
