/** The moments after which a connection may be dead without having closed: another network, or the app back in front. */
import { away } from '../away';

export function onLineInDoubt(listener: () => void): void {
  away.onChange(isAway => isAway || listener());
  for (const change of ['online', 'offline']) window.addEventListener(change, listener);
}
