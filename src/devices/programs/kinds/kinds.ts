/** All kinds of program. `src/screens.ts` selects one of them by name for each route. */
import { curves } from './curves';
import { supplyIntervals, regulatorIntervals } from './intervals';
import { scans } from './scans';
import { supplySequences, regulatorSequences } from './sequences';
import { loopTimers, timers } from './timers';

export const kinds = {
  supplySequences,
  scans,
  supplyIntervals,
  regulatorSequences,
  curves,
  regulatorIntervals,
  timers,
  loopTimers,
};
export type KindName = keyof typeof kinds;
