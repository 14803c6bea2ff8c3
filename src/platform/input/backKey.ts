/** The phone's back key. In a browser Escape and the browser's own "back" play it. */
export type BackKey = (handler: () => boolean) => () => void;

const handlers: (() => boolean)[] = [];

/** The last one that came is asked first; the first that says true has taken it. */
const pressed = () => handlers.toReversed().some(handler => handler());

/** "Back" must find an entry of ours to go back from, or the browser leaves the app. */
const stay = () => history.pushState('app', '');

let listening = false;
function listen(): void {
  if (listening) return;
  listening = true;
  stay();
  addEventListener('popstate', () => {
    if (pressed()) stay();
    else history.back();
  });
  // On its way down: text fields keep their keys from going up again.
  const escape = (event: KeyboardEvent) =>
    void (event.key === 'Escape' && !event.repeat && !event.isComposing && pressed());
  addEventListener('keydown', escape, true);
}

export const onBackKey = (handler => {
  listen();
  handlers.push(handler);
  return () => void handlers.splice(handlers.indexOf(handler), 1);
}) satisfies BackKey;
