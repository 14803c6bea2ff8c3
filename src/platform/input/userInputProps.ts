/**
 * Records each user input before the app handles it. On a phone, the root view needs props for this; in a browser,
 * listeners of the document are enough.
 */
import { userInput } from './userInput';

for (const event of ['pointerup', 'click', 'keydown']) document.addEventListener(event, userInput.recordInput, true);

export const userInputProps: object = {};
