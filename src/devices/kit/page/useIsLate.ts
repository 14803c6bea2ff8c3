/** Whether a view has stood for so long that whoever was asked would have answered. */
import { useEffect, useState } from 'react';

import { limit } from '../../../platform/waiting';

const answerTakes = 10_000;

export function useIsLate(): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(() => limit(answerTakes, () => setLate(true)), []);
  return isLate;
}
