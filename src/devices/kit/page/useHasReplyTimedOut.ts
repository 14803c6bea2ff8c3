/** A hook that returns `true` once a component has been mounted so long that the device should have replied. */
import { useEffect, useState } from 'react';

import { startTimeout } from '../../../platform/timers';

/** How long the device may take to reply, in ms. */
const replyTimeout = 10_000;

export function useHasReplyTimedOut(): boolean {
  const [hasTimedOut, setHasTimedOut] = useState(false);
  useEffect(() => startTimeout(replyTimeout, () => setHasTimedOut(true)), []);
  return hasTimedOut;
}
