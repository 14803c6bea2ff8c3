/** Loads a history chart again when the user returns to its screen or to the app. */
import type { Screen } from '../../../navigation/Screen';

/** How old a complete chart may be when the user returns, in ms. */
const maxAge = 600_000;

export type ReturnWatcher = Pick<Screen, 'onFirstShown' | 'onFocusAgain' | 'listen'>;

/**
 * Calls `load` when the user returns, unless the chart is still up to date. `getLoadedUntil` returns the time up to
 * which all samples are loaded, in Unix milliseconds, or 0 if loading hasn't succeeded yet.
 */
export function loadAgainOnReturn(screen: ReturnWatcher, getLoadedUntil: () => number, load: () => void): void {
  const loadIfOutdated = () => {
    if (Date.now() - getLoadedUntil() > maxAge) load();
  };
  screen.onFirstShown(() => {
    screen.onFocusAgain(loadIfOutdated);
    // When the app returns from the background, the phone may not be online yet. So load when the broker is connected
    // again.
    screen.listen('mqttChongLian', loadIfOutdated);
  });
}
