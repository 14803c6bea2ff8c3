import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';

import { NumberField } from './NumberField';

/**
 * Accepts whole numbers from 2 to 247. A smaller number becomes 2. A larger one is refused, and the field shows 8
 * again.
 */
function Address() {
  const [address, setAddress] = useState('8');
  const handleText = (text: string) => {
    const number = parseInt(text, 10);
    if (number > 247) {
      setAddress('8');
      return false;
    }
    setAddress(number >= 0 ? String(Math.max(number, 2)) : '');
    return true;
  };
  return <NumberField label="Address" value={address} onChangeText={handleText} />;
}

test.each([
  ['a refused point stays visible, and digits after it are refused', '75.5', '75.'],
  ['after the refused point is deleted, digits are accepted again', '7.<5', '75'],
  ['after a refused number, the next digit starts a new number', '30030', '30'],
  ['after a number was raised to the minimum, the next digit starts a new number', '05', '5'],
])('%s', (_, keys, expectedText) => {
  render(<Address />);
  const field = screen.getByLabelText<HTMLInputElement>('Address');
  field.focus();
  // The text must be selected at once, because the user may press the first key before any timer runs.
  expect(field.selectionEnd).toBe(1);
  for (const key of keys) {
    const { value, selectionStart: start, selectionEnd: end } = field;
    const textBefore = value.slice(0, key === '<' ? start! - 1 : start!);
    fireEvent.change(field, { target: { value: textBefore + key.replace('<', '') + value.slice(end!) } });
  }
  expect(field.value).toBe(expectedText);
});
