import { act, fireEvent, render } from '@testing-library/react';
import { runInAction } from 'mobx';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';

import { userInput } from '../../platform/input/userInput';
import { onBackKey } from '../../platform/input/onBackKey';
import { alert, alerts, answerAlert } from '../../shell/alerts';
import { type Layer, screens, toast } from './overlays';
import { Overlay } from './Overlay';
import { OverlayHost } from './OverlayHost';
import { lowerShield, swallowAccidentalTap } from './shield';
import { Text } from '../Text';
import { Touch } from '../Touch';

beforeEach(() => {
  while (alerts.length) answerAlert();
  lowerShield('change');
  userInput.isBeingHandled = true;
});

test('the back key reaches a dialog before the screens below, and them when it has gone', () => {
  const onDialogBack = vi.fn();
  const onScreenBack = vi.fn(() => true);
  const host = (visible: boolean) => (
    <OverlayHost>
      <Overlay visible={visible} onBack={onDialogBack}>
        <Text>Sure?</Text>
      </Overlay>
    </OverlayHost>
  );
  const { rerender } = render(host(false));
  // The navigation tree comes after the host, and anew at every sign-in.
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

test('a toast has its own time, and shows only while its screen is not covered', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const openScreens = (...keys: string[]) =>
    act(() => void runInAction(() => Object.assign(screens, { front: keys.at(-1), open: new Set(keys) })));
  const advanceTime = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  const { container } = render(<OverlayHost>{null}</OverlayHost>);
  openScreens('list', 'page');
  act(() => toast('First', 1000, 'top', 'page'));
  advanceTime(900);
  act(() => toast('Second', 2500, 'top', 'page'));
  act(() => toast('From below', 1000, 'top', 'list'));
  advanceTime(2000);
  expect(container.textContent).toBe('Second');
  openScreens('list', 'page', 'editor');
  expect(container.textContent).toBe('');
  openScreens('list');
  expect(container.textContent).toBe('Second');
  advanceTime(1000);
  expect(container.textContent).toBe('');
});

test('what throws in a toast, an alert or a dialog takes only itself away', () => {
  const brokenText = { code: 1 } as never;
  const onBack = vi.fn();
  const host = (dialog?: string) => (
    <OverlayHost>
      <Text>My devices</Text>
      <Overlay visible={dialog !== undefined} onBack={onBack}>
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

test('the second tap after a dialog or a cover that was hit is taken, and each tap on what has just come by itself', () => {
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
  /** A phone that was busy gives the touch to what lay there when the finger came down. */
  const isTapCounted = (ms: number, pageX: number, text = 'Power') => {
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
  isTapCounted(1000, 100, 'Sure?');
  showLayer();
  expect([isTapCounted(400, 120), isTapCounted(0, 140), isTapCounted(50, 100), isTapCounted(50, 100)]).toEqual([
    false,
    true,
    true,
    true,
  ]);
  showLayer('dialog');
  showLayer();
  expect(isTapCounted(650, 100)).toBe(true);

  showLayer('cover');
  showLayer();
  expect(isTapCounted(0, 100)).toBe(true);
  showLayer('cover');
  isTapCounted(50, 100, 'Sure?');
  showLayer();
  expect([isTapCounted(100, 100), isTapCounted(250, 100)]).toEqual([false, true]);

  // An answer opens a dialog just as a finger has met the cover.
  showLayer('cover');
  isTapCounted(350, 100, 'Sure?');
  showLayer('dialog');
  expect([isTapCounted(120, 300), isTapCounted(300, 300)]).toEqual([false, true]);
  showLayer();
  isTapCounted(650, 100);

  // A switch. A busy phone comes late to what the first tap has ordered.
  for (const [delayBefore, delayAfter, isCounted] of [
    [0, 150, false],
    [150, 0, false],
    [0, 250, true],
    [250, 0, true],
  ] as const) {
    isTapCounted(1000, 100);
    vi.advanceTimersByTime(delayBefore);
    swallowAccidentalTap(200);
    expect(isTapCounted(delayAfter, 100)).toBe(isCounted);
  }

  for (const layer of ['dialog', undefined] as const) {
    userInput.isBeingHandled = false;
    showLayer(layer);
    expect([isTapCounted(0, 200), isTapCounted(390, 300), isTapCounted(10, 300)]).toEqual([false, false, true]);
  }
});
