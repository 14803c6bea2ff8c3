/** Simulates that the user leaves the app and returns. The test must use Vitest's fake timers. */
import { vi } from 'vitest';

/**
 * Phones differ in what happens to the timers that became due while the app was in the background:
 * - On Android, they run all at once, just after the app has learned of the return.
 * - On an Android phone in deep sleep, all timers stand still until the return.
 * - On an iPhone, they run just before the app learns of the return.
 */
export type PhoneKind = 'Android' | 'Android in deep sleep' | 'iPhone';
export const phoneKinds: PhoneKind[] = ['Android', 'Android in deep sleep', 'iPhone'];

export function setVisibility(visibilityState: DocumentVisibilityState): void {
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
}

/** The clock behind Vitest's fake timers. `jump` moves it ahead, and then runs each due timer once. */
interface FakeClock {
  jump(ms: number): void;
  setImmediate(callback: () => void): void;
}

/** Puts the app in the background for this time, and then back into the foreground. `meanwhile` runs in between. */
export function leaveAppFor(phone: PhoneKind, ms: number, meanwhile = () => undefined as unknown): void {
  setVisibility('hidden');
  meanwhile();
  if (phone === 'Android') {
    // Vitest stores its clock in the fake `setTimeout`.
    const { clock } = setTimeout as unknown as { clock: FakeClock };
    // The clock runs "immediates" before all timers.
    clock.setImmediate(() => setVisibility('visible'));
    clock.jump(ms);
    return;
  }
  if (phone === 'Android in deep sleep') vi.setSystemTime(Date.now() + ms);
  else vi.advanceTimersByTime(ms);
  setVisibility('visible');
}
