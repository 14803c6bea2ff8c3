/** The moments after which a connection may be dead without having closed: another network, or the app back in front. */
export function onLineInDoubt(listener: () => void): void {
  document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && listener());
  for (const change of ['online', 'offline']) window.addEventListener(change, listener);
}
