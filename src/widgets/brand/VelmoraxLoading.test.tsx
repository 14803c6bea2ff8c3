import { expect, test } from 'vitest';

import { letterCurve } from './VelmoraxLoading';

test('each letter jumps in its own part of the wave', () => {
  expect([0, 3, 7].map(letter => letterCurve(letter, 8, 0, -9))).toEqual([
    { inputRange: [0, 0.0625, 0.125, 1], outputRange: [0, -9, 0, 0] },
    { inputRange: [0, 0.375, 0.4375, 0.5, 1], outputRange: [0, 0, -9, 0, 0] },
    { inputRange: [0, 0.875, 0.9375, 1], outputRange: [0, 0, -9, 0] },
  ]);
  expect(letterCurve(0, 1, 0, -9)).toEqual({ inputRange: [0, 0.5, 1], outputRange: [0, -9, 0] });
});
