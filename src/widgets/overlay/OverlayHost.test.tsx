import { act, fireEvent, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { hand } from '../../platform/input/hand';
import { onBackKey } from '../../platform/input/backKey';
import { alert, alerts, answerAlert } from '../../shell/alerts';
import { type Layer, screens, toast } from './overlays';
import { Overlay } from './Overlay';
import { OverlayHost } from './OverlayHost';
import { lowerShield, swallowSlip } from './shield';
import { Text } from '../Text';
import { Touch } from '../Touch';

beforeEach(() => {
  while (alerts.length) answerAlert();
  lowerShield('change');
  hand.isActing = true;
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

test('the second tap after a dialog or a cover that was hit is taken, and each tap on what has just come by itself', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const pressed = vi.fn();
  const host = (above?: Layer) => (
    <OverlayHost>
      <Touch onPressIn={pressed}>
        <Text>Power</Text>
      </Touch>
      <Overlay visible={above !== undefined} layer={above}>
        <Text>Sure?</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender, getByText } = render(host());
  /** A phone that was busy gives the touch to what lay there when the finger came down. */
  const counts = (ms: number, pageX: number, text = 'Power') => {
    act(() => void vi.advanceTimersByTime(ms));
    pressed.mockClear();
    const down = new MouseEvent('mousedown', { bubbles: true, buttons: 1 });
    const spot = { pageX: { value: pageX }, pageY: { value: 300 }, timeStamp: { value: performance.now() } };
    fireEvent(getByText(text), Object.defineProperties(down, spot));
    fireEvent.mouseUp(getByText(text));
    return pressed.mock.calls.length === 1;
  };
  const change = (above?: Layer) => void rerender(host(above));

  change('dialog');
  counts(1000, 100, 'Sure?');
  change();
  expect([counts(400, 120), counts(0, 140), counts(50, 100), counts(50, 100)]).toEqual([false, true, true, true]);
  change('dialog');
  change();
  expect(counts(650, 100)).toBe(true);

  change('cover');
  change();
  expect(counts(0, 100)).toBe(true);
  change('cover');
  counts(50, 100, 'Sure?');
  change();
  expect([counts(100, 100), counts(250, 100)]).toEqual([false, true]);

  // An answer opens a dialog just as a finger has met the cover.
  change('cover');
  counts(350, 100, 'Sure?');
  change('dialog');
  expect([counts(120, 300), counts(300, 300)]).toEqual([false, true]);
  change();
  counts(650, 100);

  // A switch. A busy phone comes late to what the first tap has ordered.
  for (const [busy, rest, isMeant] of [
    [0, 150, false],
    [150, 0, false],
    [0, 250, true],
    [250, 0, true],
  ] as const) {
    counts(1000, 100);
    vi.advanceTimersByTime(busy);
    swallowSlip(200);
    expect(counts(rest, 100)).toBe(isMeant);
  }

  for (const above of ['dialog', undefined] as const) {
    hand.isActing = false;
    change(above);
    expect([counts(0, 200), counts(390, 300), counts(10, 300)]).toEqual([false, false, true]);
  }
});
