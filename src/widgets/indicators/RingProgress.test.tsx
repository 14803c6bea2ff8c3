import { render } from '@testing-library/react';
import { expect, test } from 'vitest';

import { RingProgress } from './RingProgress';

// Progress, shown percentage, rotation of the right and the left half of the ring in degrees
test.each([
  [NaN, 0, -180, -180],
  [-1, 0, -180, -180],
  [0.25, 25, -90, -180],
  [0.75, 75, 0, -90],
  [2, 100, 0, 0],
])('a progress of %d is shown as %d percent', (progress, percent, right, left) => {
  const { container } = render(<RingProgress progress={progress} />);
  expect(container.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow')).toBe(String(percent));
  const angles = [...container.innerHTML.matchAll(/rotate\((-?\d+)deg\)/g)].map(([, angle]) => Number(angle));
  expect(angles).toEqual([right, left]);
});
