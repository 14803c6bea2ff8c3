/** The phone's back key. In a browser Escape and the browser's own "back" play it. */
export type OnBackKey = (handler: () => boolean) => () => void;

const handlers: (() => boolean)[] = [];

/** The last one that came is asked first; the first that says true has taken it. */
const runBackHandlers = () => handlers.toReversed().some(handler => handler());

/** "Back" must find an entry of ours to go back from, or the browser leaves the app. */
const pushHistoryEntry = () => history.pushState('app', '');

let isListening = false;
function startListening(): void {
  if (isListening) return;
  isListening = true;
  pushHistoryEntry();
  addEventListener('popstate', () => {
    if (runBackHandlers()) pushHistoryEntry();
    else history.back();
  });
  // On its way down: text fields keep their keys from going up again.
  const onKeyDown = (event: KeyboardEvent) =>
    void (event.key === 'Escape' && !event.repeat && !event.isComposing && runBackHandlers());
  addEventListener('keydown', onKeyDown, true);
}

export const onBackKey = (handler => {
  startListening();
  handlers.push(handler);
  return () => void handlers.splice(handlers.indexOf(handler), 1);
}) satisfies OnBackKey;
