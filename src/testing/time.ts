/** Moves the mocked time in tests. Call `vi.useFakeTimers()` first. */
import { vi } from 'vitest';

/** Lets pending promises finish, and runs the timers that are already due. */
export const flushPromises = () => vi.advanceTimersByTimeAsync(0);

/** Runs the timers of the next `ms`, and lets pending promises finish. */
export const advanceTime = (ms: number) => vi.advanceTimersByTimeAsync(ms);
