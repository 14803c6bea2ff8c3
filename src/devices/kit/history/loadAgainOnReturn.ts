/** Loads a history chart again when the user returns to its screen or to the app. */
import type { Screen } from '../../../navigation/Screen';

/** How old a complete chart may be when the user returns, in ms. */
const maxAge = 600_000;

export type ReturnWatcher = Pick<Screen, 'onFirstShown' | 'onFocusAgain' | 'listen'>;

/** `getLoadedUntil` returns the end of the time range of which all samples are loaded, in ms. 0 if there is none. */
export function loadAgainOnReturn(screen: ReturnWatcher, getLoadedUntil: () => number, load: () => void): void {
  const loadIfOutdated = () => {
    if (Date.now() - getLoadedUntil() > maxAge) load();
  };
  screen.onFirstShown(() => {
    screen.onFocusAgain(loadIfOutdated);
    // After a night in the background, the phone first has to connect to its network.
    screen.listen('mqttChongLian', loadIfOutdated);
  });
}
