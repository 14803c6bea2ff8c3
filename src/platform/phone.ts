/**
 * Reads the phone's languages, brand and system version, opens links, and restarts the app. This is the version for
 * browsers.
 */
import { callSimulatedPhone } from './callSimulatedPhone';

export interface Phone {
  /** Language tags, in the user's order of preference. */
  languages(): string[];
  brand(): string;
  /** Android's API level, or iOS's version. */
  readonly osVersion: number;
  /**
   * Opens a link in another app, or the app's page in the system settings ("app-settings:"). Rejects if no app can
   * open the link.
   */
  openUrl(url: string): Promise<void>;
  /** Loads the app again, as if the user had closed and opened it. */
  restartApp(): void;
}

export const phone = {
  languages: () => [...navigator.languages],
  brand: () => '',
  osVersion: 0,
  async openUrl(url) {
    // Web pages open in a new tab. The sandbox records all links, and simulates the apps that open the others.
    if (/^https?:/.test(url)) window.open(url, '_blank', 'noopener');
    await callSimulatedPhone('link.open', { url });
  },
  restartApp: () => location.reload(),
} satisfies Phone;
