/** Handles the phone's back key. In a browser, Escape and the browser's back button do the same. */

/** `handler` returns true if it has handled the key. Returns a function that removes the handler. */
export type OnBackKey = (handler: () => boolean) => () => void;

const handlers: (() => boolean)[] = [];

/** Runs the newest handler first, and stops at the first one that returns true. */
const runBackHandlers = () => handlers.toReversed().some(handler => handler());

/** Adds an entry to the browser's history. Without it, the browser's back button would leave the app. */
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
  // Listen in the capture phase, because text fields stop the propagation of their keys.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape' && !event.repeat && !event.isComposing) runBackHandlers();
  };
  addEventListener('keydown', onKeyDown, true);
}

export const onBackKey = (handler => {
  startListening();
  handlers.push(handler);
  return () => void handlers.splice(handlers.indexOf(handler), 1);
}) satisfies OnBackKey;
