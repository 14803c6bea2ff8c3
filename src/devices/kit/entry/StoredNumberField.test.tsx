import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';

import { StoredNumberField } from './StoredNumberField';

function Threshold() {
  const [value, setValue] = useState(45);
  return (
    <>
      <StoredNumberField label="Threshold" value={value} format={{ negative: true }} onEdit={setValue} />
      <output>{value}</output>
      <button onClick={() => setValue(80)} />
    </>
  );
}

test('stores each typed number, and returns to the value from before if the text contains none', () => {
  render(<Threshold />);
  const field = screen.getByLabelText<HTMLInputElement>('Threshold');
  const getTexts = () => [field.value, screen.getByRole('status').textContent];
  const type = (text: string) => {
    fireEvent.change(field, { target: { value: text } });
    return getTexts();
  };
  field.focus();
  expect(['-', '-0', '-0.', '-0.5', '0', '4', ''].map(type)).toEqual([
    ['-', '45'],
    ['-0', '0'],
    ['-0.', '0'],
    ['-0.5', '-0.5'],
    ['0', '0'],
    ['4', '4'],
    ['', '45'],
  ]);
  fireEvent.blur(field);
  expect(getTexts()).toEqual(['45', '45']);

  type('4');
  fireEvent.click(screen.getByRole('button'));
  expect(getTexts()).toEqual(['80', '80']);
  expect(type('.')).toEqual(['.', '80']);
});
