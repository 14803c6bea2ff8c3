/**
 * Runs a listener when a connection may be dead without having closed: after a change of the network, and when the app
 * returns from the background.
 */
import { appInBackground } from '../appState';

export function onPossibleDisconnect(listener: () => void): void {
  appInBackground.onChange(isInBackground => {
    if (!isInBackground) listener();
  });
  for (const change of ['online', 'offline']) window.addEventListener(change, listener);
}
