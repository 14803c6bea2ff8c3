/** Tells when the app comes into sight or leaves it, and when it gets the user's hands or loses them, some changes twice. */
import { onPhone } from './phoneSocket';

type Tell = (isSo: boolean) => void;

export function watchFront(inSight: Tell, focused: Tell): void {
  const both = (isSo: boolean) => {
    inSight(isSo);
    focused(isSo);
  };
  document.addEventListener('visibilitychange', () => both(document.visibilityState === 'visible'));
  onPhone('app.state', state => both(state === 'active'));
  // Who goes into a page within the page has not left it.
  for (const change of ['blur', 'focus']) window.addEventListener(change, () => focused(document.hasFocus()));
}
