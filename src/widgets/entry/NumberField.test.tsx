import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';

import { NumberField } from './NumberField';

/** Takes whole numbers up to 247: what is less than 2 becomes 2, and for what is more the old one comes back. */
function Address() {
  const [address, setAddress] = useState('8');
  const handleText = (text: string) => {
    const number = parseInt(text, 10);
    setAddress(number > 247 ? '8' : number >= 0 ? String(Math.max(number, 2)) : '');
    return !(number > 247);
  };
  return <NumberField label="Address" value={address} onChangeText={handleText} />;
}

test.each([
  ['a point stays in sight, and no digit joins behind it', '75.5', '75.'],
  ['without the point there is a number again', '7.<5', '75'],
  ['a refused number gives way to the next one', '30030', '30'],
  ['so does one that the owner has raised', '05', '5'],
])('%s', (_, keys, expectedText) => {
  render(<Address />);
  const field = screen.getByLabelText<HTMLInputElement>('Address');
  field.focus();
  // At once: the first key may come before any timer.
  expect(field.selectionEnd).toBe(1);
  for (const key of keys) {
    const { value, selectionStart: start, selectionEnd: end } = field;
    const textBefore = value.slice(0, key === '<' ? start! - 1 : start!);
    fireEvent.change(field, { target: { value: textBefore + key.replace('<', '') + value.slice(end!) } });
  }
  expect(field.value).toBe(expectedText);
});
