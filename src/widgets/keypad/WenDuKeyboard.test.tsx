import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { speak } from '../../shell/i18n';
import { OverlayHost } from '../overlay/OverlayHost';
import { WenDuKeyboard, type WenDuKeyboardProps } from './WenDuKeyboard';

const tap = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const shown = () => screen.getByTestId('keypad-value').textContent;

test('an entry that was left without "Confirm" does not turn up at the next opening', () => {
  speak('en');
  const onConfirm = vi.fn();
  const onClose = vi.fn();
  const keypad = (more: WenDuKeyboardProps) => (
    <OverlayHost>
      <WenDuKeyboard onConfirm={onConfirm} onClose={onClose} initialValue="5" {...more} />
    </OverlayHost>
  );
  const energy = { visible: true, unit: 'KWh', showUnits: true, unitChange1: 'KWh', unitChange2: 'Wh', field: 'S-OWH' };
  const { rerender } = render(keypad(energy));
  tap('Wh');
  tap('7');
  expect(shown()).toBe('7 Wh');
  fireEvent.click(screen.getByLabelText('Cancel'));
  expect(onClose).toHaveBeenCalledWith('7', 'Wh');
  rerender(keypad({ ...energy, visible: false }));
  expect(screen.queryByTestId('keypad-value')).toBeNull();

  rerender(keypad(energy));
  expect(shown()).toBe('5 KWh');
  rerender(keypad({ visible: true, unit: 'A', initialValue: '1.2', field: 'I-SET' }));
  expect(shown()).toBe('1.2 A');
  tap('.');
  tap('Confirm');
  expect(onConfirm.mock.calls).toEqual([['0.', 'A', 'I-SET']]);
});
