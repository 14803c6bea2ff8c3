/** The phone itself, as far as the app asks for it; this form answers for a browser. */
import { askPhone } from './askPhone';

export interface Phone {
  /** Language tags in the user's order. */
  languages(): string[];
  brand(): string;
  /** Android's API level, or iOS's version. */
  readonly osVersion: number;
  /** Fails where nothing on the phone opens the link. */
  open(url: string): Promise<void>;
  /** Starts the app anew, as at a cold start. */
  restart(): void;
}

export const phone = {
  languages: () => [...navigator.languages],
  brand: () => '',
  osVersion: 0,
  async open(url) {
    // A page opens beside the app; other links are the phone's, which the sandbox plays.
    if (/^https?:/.test(url)) window.open(url, '_blank', 'noopener');
    await askPhone('link.open', { url });
  },
  restart: () => location.reload(),
} satisfies Phone;
