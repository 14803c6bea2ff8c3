import { expect, test } from 'vitest';

import { letterKeyframes } from './VelmoraxLoading';

test('the letters jump one after the other', () => {
  expect([0, 3, 7].map(letter => letterKeyframes(letter, 8, 0, -9))).toEqual([
    { inputRange: [0, 0.0625, 0.125, 1], outputRange: [0, -9, 0, 0] },
    { inputRange: [0, 0.375, 0.4375, 0.5, 1], outputRange: [0, 0, -9, 0, 0] },
    { inputRange: [0, 0.875, 0.9375, 1], outputRange: [0, 0, -9, 0] },
  ]);
  expect(letterKeyframes(0, 1, 0, -9)).toEqual({ inputRange: [0, 0.5, 1], outputRange: [0, -9, 0] });
});
