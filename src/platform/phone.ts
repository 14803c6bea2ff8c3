/** The phone itself, as far as the app asks for it; this form answers for a browser. */
import { askPhone, onPhone } from './phoneSocket';

export interface Phone {
  /** Language tags in the user's order. */
  languages(): string[];
  brand(): string;
  /** Android's API level, or iOS's version. */
  readonly osVersion: number;
  /** Fails where nothing on the phone opens the link. */
  open(url: string): Promise<void>;
  /** Calls back when the app comes to the front or leaves it. */
  onActive(listener: (active: boolean) => void): () => void;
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
  onActive(listener) {
    const tell = () => listener(document.visibilityState === 'visible');
    document.addEventListener('visibilitychange', tell);
    const played = onPhone('app.state', state => listener(state === 'active'));
    return () => {
      document.removeEventListener('visibilitychange', tell);
      played();
    };
  },
  restart: () => location.reload(),
} satisfies Phone;
