import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { setLanguage } from '../../shell/i18n';
import { OverlayHost } from '../overlay/OverlayHost';
import { type KeypadOptions, WenDuKeyboard } from './WenDuKeyboard';

const tap = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const displayedText = () => screen.getByTestId('keypad-value').textContent;
const onConfirm = vi.fn();
const onTooManyDigits = vi.fn();
const onClose = vi.fn();
const keypad = (options?: KeypadOptions) => (
  <OverlayHost>
    {options ? <WenDuKeyboard {...options} {...{ onConfirm, onTooManyDigits, onClose }} /> : null}
  </OverlayHost>
);

test('discards an entry that was not confirmed when the keypad closes', () => {
  setLanguage('en');
  const energyOptions: KeypadOptions = { title: 'Energy', value: '5', unit: 'KWh', units: ['KWh', 'Wh'] };
  const { rerender } = render(keypad(energyOptions));
  tap('Wh');
  tap('7');
  expect(displayedText()).toBe('7 Wh');
  fireEvent.click(screen.getByLabelText('Cancel'));
  expect(onClose).toHaveBeenCalledOnce();
  rerender(keypad());
  expect(screen.queryByTestId('keypad-value')).toBeNull();

  rerender(keypad(energyOptions));
  expect(displayedText()).toBe('5 KWh');
  rerender(keypad({ title: 'Current', value: '1.2', unit: 'A' }));
  expect(displayedText()).toBe('1.2 A');
  tap('.');
  tap('Confirm');
  expect(onConfirm.mock.calls).toEqual([['0.', 'A']]);
});

test('a real keyboard can be used, also one that types other characters for digits, point and minus', () => {
  onConfirm.mockClear();
  render(keypad({ title: 'Set', value: '26.0', unit: '℃', allowNegative: true }));
  const typeKeys = (...keys: string[]) => keys.forEach(key => fireEvent.keyDown(document.body, { key }));
  typeKeys('－', '１', '2', '9', 'Backspace', 'Shift', 'a', '，', '5');
  expect(displayedText()).toBe('-12.5 ℃');
  fireEvent.keyDown(screen.getByRole('button', { name: '7' }), { key: 'Enter' });
  expect(onConfirm).not.toHaveBeenCalled();
  typeKeys('Enter');
  expect(onConfirm.mock.calls).toEqual([['-12.5', '℃']]);
});

test('a key that would do nothing is pale, also a digit after a refused point', () => {
  render(keypad({ title: 'Limit', value: '60', decimalPlaces: 0 }));
  const paleColor = getComputedStyle(screen.getByRole('button', { name: '-' })).backgroundColor;
  const findPaleKeys = () =>
    ['-', '.', '0', '5']
      .filter(name => getComputedStyle(screen.getByRole('button', { name })).backgroundColor === paleColor)
      .join('');
  const paleAfterEachKey = ['7', '5', '.', '⌫'].map(key => {
    tap(key);
    return findPaleKeys();
  });
  expect(paleAfterEachKey).toEqual(['-.', '-.', '-.05', '-.']);
});

test.each<[keys: string, options?: Partial<KeypadOptions>]>([
  ['1200'],
  ['-1200.5', { allowNegative: true }],
  ['1500', { unit: 'Hz', frequency: true }],
  ['151', { unit: 'KHz', frequency: true }],
])('shows %s in red and refuses to confirm it if only its first digits are allowed', (keys, options) => {
  onConfirm.mockClear();
  onTooManyDigits.mockClear();
  render(keypad({ title: 'Set', value: '60', ...options }));
  const getColor = () => getComputedStyle(screen.getByTestId('keypad-value').firstElementChild!).color;
  tap('1');
  const normalColor = getColor();
  tap('⌫');
  Array.from(keys, tap);
  expect(displayedText()).toContain(keys);
  expect(getColor()).not.toBe(normalColor);
  tap('Confirm');
  expect([onTooManyDigits, onConfirm].map(callback => callback.mock.calls.length)).toEqual([1, 0]);
});

test('confirms the shown number after a refused zero, point or decimal', () => {
  onConfirm.mockClear();
  for (const [keys, decimalPlaces] of [
    ['0012', 1],
    ['75.5', 0],
    ['1.234', 1],
  ] as const) {
    const { unmount } = render(keypad({ title: 'Set', value: '60', decimalPlaces }));
    Array.from(keys, tap);
    tap('Confirm');
    unmount();
  }
  expect(onConfirm.mock.calls.map(([input]) => input)).toEqual(['12', '75', '1.2']);
});
