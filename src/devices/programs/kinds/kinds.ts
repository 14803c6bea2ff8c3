/** The kinds of program, by the names that their routes give. */
import { curves } from './curves';
import { powerIntervals, thermostatIntervals } from './intervals';
import { scans } from './scans';
import { powerSequences, thermostatSequences } from './sequences';
import { loopTimers, timers } from './timers';

export const kinds = {
  powerSequences,
  scans,
  powerIntervals,
  thermostatSequences,
  curves,
  thermostatIntervals,
  timers,
  loopTimers,
};
export type KindName = keyof typeof kinds;
