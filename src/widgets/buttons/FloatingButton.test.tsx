import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

import { FloatingButton } from './FloatingButton';

test.each([
  ['rolls by 7 points', 7, 1],
  ['moves by 9 points', 9, 0],
])('a tap during which the finger $0 runs `onPress` $2 times', async (_, distance, expectedTaps) => {
  const onPress = vi.fn();
  render(<FloatingButton label="Weather" onPress={onPress} />);
  const button = screen.getByRole('button', { name: 'Weather' });
  const fireMouse = (type: string, pageX: number) => {
    const event = new MouseEvent(type, { bubbles: true, buttons: 1, clientX: pageX });
    fireEvent(button, Object.defineProperties(event, { pageX: { value: pageX }, pageY: { value: 0 } }));
  };
  fireMouse('mousedown', 300);
  fireMouse('mousemove', 300 + distance);
  fireMouse('mouseup', 300 + distance);
  await new Promise(resolve => setTimeout(resolve, 400));
  expect(onPress).toHaveBeenCalledTimes(expectedTaps);
});
