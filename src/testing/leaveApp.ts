/** The user puts the phone away, for a test with timers of its own (vitest's fake ones). */
import { vi } from 'vitest';

export type PhoneKind = 'Android' | 'iPhone';
export const phoneKinds: PhoneKind[] = ['Android', 'iPhone'];

export function setVisibility(visibilityState: DocumentVisibilityState): void {
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
}

/** An Android's timers stand still until the return; an iPhone runs those that fell due, before it tells of the return. */
export function leaveAppFor(phone: PhoneKind, ms: number, meanwhile = () => undefined as unknown): void {
  setVisibility('hidden');
  meanwhile();
  if (phone === 'Android') vi.setSystemTime(Date.now() + ms);
  else vi.advanceTimersByTime(ms);
  setVisibility('visible');
}
