import { act, fireEvent, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { userInput } from '../../platform/input/userInput';
import { onBackKey } from '../../platform/input/onBackKey';
import { alert, alerts, answerAlert } from '../../shell/alerts';
import { leaveAppFor, phoneKinds } from '../../testing/leaveApp';
import { type Layer, openScreens, toast } from './overlays';
import { Overlay } from './Overlay';
import { OverlayHost } from './OverlayHost';
import { stopIgnoringTaps, ignoreQuickSecondTap } from './shield';
import { Text } from '../Text';
import { Touch } from '../Touch';

beforeEach(() => {
  while (alerts.length) answerAlert();
  stopIgnoringTaps('change');
  userInput.isBeingHandled = true;
});

test('the back key reaches only an open dialog, and the screens below after the dialog has closed', () => {
  const onDialogBack = vi.fn();
  const onScreenBack = vi.fn(() => true);
  const host = (visible: boolean) => (
    <OverlayHost>
      <Overlay visible={visible} onBackKey={onDialogBack}>
        <Text>Sure?</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender } = render(host(false));
  // The navigation tree registers its handler after the host, and again at every sign-in.
  const unsubscribe = onBackKey(onScreenBack);
  const pressBack = () => window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  rerender(host(true));
  pressBack();
  expect([onDialogBack.mock.calls.length, onScreenBack.mock.calls.length]).toEqual([1, 0]);
  rerender(host(false));
  pressBack();
  expect([onDialogBack.mock.calls.length, onScreenBack.mock.calls.length]).toEqual([1, 1]);
  unsubscribe();
});

test('each toast is shown for its own time, and hidden while another screen covers its screen', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const showScreens = (...keys: string[]) =>
    act(() => void runInAction(() => Object.assign(openScreens, { front: keys.at(-1), open: new Set(keys) })));
  const advanceTime = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  const { container } = render(<OverlayHost>{null}</OverlayHost>);
  showScreens('list', 'page');
  act(() => toast('First', 1000, 'top', 'page'));
  advanceTime(900);
  act(() => toast('Second', 2500, 'top', 'page'));
  act(() => toast('From below', 1000, 'top', 'list'));
  advanceTime(2000);
  expect(container.textContent).toBe('Second');
  showScreens('list', 'page', 'editor');
  expect(container.textContent).toBe('');
  showScreens('list');
  expect(container.textContent).toBe('Second');
  advanceTime(1000);
  expect(container.textContent).toBe('');
});

test.each(phoneKinds)('%s: a toast from the time in the background is shown after the return', phone => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { container } = render(<OverlayHost>{null}</OverlayHost>);
  act(() => leaveAppFor(phone, 60_000, () => toast('Upgrade failed')));
  for (const [ms, text] of [
    [900, 'Upgrade failed'],
    [500, ''],
  ] as const) {
    act(() => void vi.advanceTimersByTime(ms));
    expect(container.textContent).toBe(text);
  }
});

test('a long toast stays until users have read it, three times as long in Chinese, but never longer than 15 s', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { container } = render(<OverlayHost>{null}</OverlayHost>);
  for (const [text, ms] of [
    ['Saved', 1000],
    ['x'.repeat(100), 4000],
    ['字'.repeat(100), 12_000],
    ['x'.repeat(5000), 15_000],
  ] as const) {
    act(() => toast(text));
    act(() => void vi.advanceTimersByTime(ms - 1));
    expect(container.textContent).toBe(text);
    act(() => void vi.advanceTimersByTime(500));
    expect(container.textContent).toBe('');
  }
});

test('a toast, an alert or a dialog that throws an error disappears, and everything else stays', () => {
  const brokenText = [{ code: 1 }] as never;
  const onBack = vi.fn();
  const host = (dialog?: string) => (
    <OverlayHost>
      <Text>My devices</Text>
      <Overlay visible={dialog !== undefined} onBackKey={onBack}>
        <Text>{dialog}</Text>
      </Overlay>
    </OverlayHost>
  );
  const { container, rerender } = render(host());
  act(() => toast(brokenText));
  act(() => alert(brokenText));
  rerender(host(brokenText));
  expect(container.textContent).toBe('My devices');
  expect(container.querySelector('[aria-hidden]')).toBeNull();
  expect(onBack).toHaveBeenCalledOnce();

  rerender(host());
  rerender(host('Sure?'));
  act(() => alert('Offline'));
  act(() => toast('Saved'));
  expect(container.textContent).toBe('My devicesSure?OfflineOKSaved');
});

test('ignores the second tap of a double tap that closed a dialog, and all taps right after an unexpected change', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onPressIn = vi.fn();
  const host = (layer?: Layer) => (
    <OverlayHost>
      <Touch onPressIn={onPressIn}>
        <Text>Power</Text>
      </Touch>
      <Overlay visible={layer !== undefined} layer={layer}>
        <Text>Sure?</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender, getByText } = render(host());
  /**
   * Waits, taps on a text, and returns whether the button got the tap. The event goes straight to the text, whatever is
   * above it now: a busy phone also sends a touch to the view that was there when the finger came down.
   */
  const tryTap = (ms: number, pageX: number, text = 'Power') => {
    act(() => void vi.advanceTimersByTime(ms));
    onPressIn.mockClear();
    const event = new MouseEvent('mousedown', { bubbles: true, buttons: 1 });
    const eventProps = { pageX: { value: pageX }, pageY: { value: 300 }, timeStamp: { value: performance.now() } };
    fireEvent(getByText(text), Object.defineProperties(event, eventProps));
    fireEvent.mouseUp(getByText(text));
    return onPressIn.mock.calls.length === 1;
  };
  const showLayer = (layer?: Layer) => void rerender(host(layer));

  showLayer('dialog');
  tryTap(1000, 100, 'Sure?');
  showLayer();
  expect([tryTap(400, 120), tryTap(0, 140), tryTap(50, 100), tryTap(50, 100)]).toEqual([false, true, true, true]);
  showLayer('dialog');
  showLayer();
  expect(tryTap(650, 100)).toBe(true);

  showLayer('waiting');
  showLayer();
  expect(tryTap(0, 100)).toBe(true);
  showLayer('waiting');
  tryTap(50, 100, 'Sure?');
  showLayer();
  expect([tryTap(100, 100), tryTap(250, 100)]).toEqual([false, true]);

  // The user taps on the waiting overlay, and just then a reply opens a dialog.
  showLayer('waiting');
  tryTap(350, 100, 'Sure?');
  showLayer('dialog');
  expect([tryTap(120, 300), tryTap(300, 300)]).toEqual([false, true]);
  showLayer();
  tryTap(650, 100);

  // A switch calls `ignoreQuickSecondTap` when it handles a tap. On a busy phone that happens some time after the tap.
  for (const [delayBefore, delayAfter, isCounted] of [
    [0, 150, false],
    [150, 0, false],
    [0, 250, true],
    [250, 0, true],
  ] as const) {
    tryTap(1000, 100);
    vi.advanceTimersByTime(delayBefore);
    ignoreQuickSecondTap(200);
    expect(tryTap(delayAfter, 100)).toBe(isCounted);
  }

  for (const layer of ['dialog', undefined] as const) {
    userInput.isBeingHandled = false;
    showLayer(layer);
    expect([tryTap(0, 200), tryTap(390, 300), tryTap(10, 300)]).toEqual([false, false, true]);
  }
});
