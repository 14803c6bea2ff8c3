/** The moments after which a connection may be dead without having closed: another network, or the app back in sight. */
import { outOfSight } from '../away';

export function onLineInDoubt(listener: () => void): void {
  outOfSight.onChange(isOut => isOut || listener());
  for (const change of ['online', 'offline']) window.addEventListener(change, listener);
}
