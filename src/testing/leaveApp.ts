/** Simulates that the user leaves the app and returns. The test must use Vitest's fake timers. */
import { vi } from 'vitest';

export type PhoneKind = 'Android' | 'iPhone';
export const phoneKinds: PhoneKind[] = ['Android', 'iPhone'];

export function setVisibility(visibilityState: DocumentVisibilityState): void {
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
}

/**
 * On Android, timers stand still until the return. An iPhone runs all that are due, just before it reports the return.
 */
export function leaveAppFor(phone: PhoneKind, ms: number, meanwhile = () => undefined as unknown): void {
  setVisibility('hidden');
  meanwhile();
  if (phone === 'Android') vi.setSystemTime(Date.now() + ms);
  else vi.advanceTimersByTime(ms);
  setVisibility('visible');
}
