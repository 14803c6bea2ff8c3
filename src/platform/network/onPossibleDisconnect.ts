/** The moments after which a connection may be dead without having closed: another network, or the app back in sight. */
import { appInBackground } from '../appState';

export function onPossibleDisconnect(listener: () => void): void {
  appInBackground.onChange(isInBackground => isInBackground || listener());
  for (const change of ['online', 'offline']) window.addEventListener(change, listener);
}
