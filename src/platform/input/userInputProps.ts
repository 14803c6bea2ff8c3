/** For the view around everything: it hears what the hand does before anything comes of it. */
import { userInput } from './userInput';

for (const event of ['pointerup', 'click', 'keydown']) document.addEventListener(event, userInput.onInput, true);

export const userInputProps: object = {};
