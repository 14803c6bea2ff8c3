/** For the view around everything: it hears what the hand does before anything is drawn that comes of it. */
import { userInput } from './userInput';
import type { userInputProps as inBrowser } from './userInputProps';

export const userInputProps = { onTouchEndCapture: userInput.onInput } satisfies typeof inBrowser;
