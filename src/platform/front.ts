/** Tells when the app comes to the front or leaves it, some changes twice. */
import { onPhone } from './phoneSocket';

export function watchFront(tell: (inFront: boolean) => void): void {
  document.addEventListener('visibilitychange', () => tell(document.visibilityState === 'visible'));
  onPhone('app.state', state => tell(state === 'active'));
}
