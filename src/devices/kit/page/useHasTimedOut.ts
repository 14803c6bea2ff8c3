/** Whether a view has stood for so long that whoever was asked would have answered. */
import { useEffect, useState } from 'react';

import { startTimeout } from '../../../platform/timers';

const answerTimeout = 10_000;

export function useHasTimedOut(): boolean {
  const [hasTimedOut, setHasTimedOut] = useState(false);
  useEffect(() => startTimeout(answerTimeout, () => setHasTimedOut(true)), []);
  return hasTimedOut;
}
