import { act, fireEvent, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { onBackKey } from '../../platform/input/backKey';
import { alert, alerts, answerAlert } from '../../shell/alerts';
import { screens, toast } from './overlays';
import { Overlay } from './Overlay';
import { OverlayHost } from './OverlayHost';
import { lowerShield } from './shield';
import { Text } from '../Text';
import { Touch } from '../Touch';

beforeEach(() => {
  while (alerts.length) answerAlert();
  lowerShield('change');
});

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

test('a toast has its own time, and shows only while its screen is not covered', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const stack = (...open: string[]) =>
    act(() => void runInAction(() => Object.assign(screens, { front: open.at(-1), open: new Set(open) })));
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  const { container } = render(<OverlayHost>{null}</OverlayHost>);
  stack('list', 'page');
  act(() => toast('First', 1000, 'top', 'page'));
  pass(900);
  act(() => toast('Second', 2500, 'top', 'page'));
  act(() => toast('From below', 1000, 'top', 'list'));
  pass(2000);
  expect(container.textContent).toBe('Second');
  stack('list', 'page', 'editor');
  expect(container.textContent).toBe('');
  stack('list');
  expect(container.textContent).toBe('Second');
  pass(1000);
  expect(container.textContent).toBe('');
});

test('what throws in a toast, an alert or a dialog takes only itself away', () => {
  const noText = { code: 1 } as never;
  const closed = vi.fn();
  const host = (dialog?: string) => (
    <OverlayHost>
      <Text>My devices</Text>
      <Overlay visible={dialog !== undefined} onBack={closed}>
        <Text>{dialog}</Text>
      </Overlay>
    </OverlayHost>
  );
  const { container, rerender } = render(host());
  act(() => toast(noText));
  act(() => alert(noText));
  rerender(host(noText));
  expect(container.textContent).toBe('My devices');
  expect(container.querySelector('[aria-hidden]')).toBeNull();
  expect(closed).toHaveBeenCalledOnce();

  rerender(host());
  rerender(host('Sure?'));
  act(() => alert('Offline'));
  act(() => toast('Saved'));
  expect(container.textContent).toBe('My devicesSure?OfflineOKSaved');
});

test('touches rest after a dialog, and after a cover only when one has just hit it', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  const pressed = vi.fn();
  const host = (dialog: boolean, cover: boolean) => (
    <OverlayHost>
      <Touch onPressIn={pressed}>
        <Text>Power</Text>
      </Touch>
      <Overlay visible={dialog}>
        <Text>Sure?</Text>
      </Overlay>
      <Overlay visible={cover} layer="cover">
        <Text>Please wait</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender, queryByTestId, getByText } = render(host(false, false));
  const rests = () => queryByTestId('shield') !== null;
  expect(rests()).toBe(false);
  rerender(host(true, false));
  pass(1000);
  rerender(host(false, false));
  pass(250);
  // A phone that was busy gives the touch to what lay there when the finger came down.
  const press = () => {
    fireEvent.mouseDown(getByText('Power'), { buttons: 1 });
    fireEvent.mouseUp(getByText('Power'));
    return pressed.mock.calls.length;
  };
  expect([rests(), press()]).toEqual([true, 0]);
  pass(100);
  expect([rests(), press()]).toEqual([false, 1]);

  rerender(host(false, true));
  rerender(host(false, false));
  expect(rests()).toBe(false);
  rerender(host(false, true));
  fireEvent.mouseDown(getByText('Please wait'), { buttons: 1 });
  rerender(host(false, false));
  expect(rests()).toBe(true);
});
