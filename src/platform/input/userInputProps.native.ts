/** Props for the root view. They record each user input before the app renders its effects. */
import { userInput } from './userInput';
import type { userInputProps as inBrowser } from './userInputProps';

export const userInputProps = { onTouchEndCapture: userInput.recordInput } satisfies typeof inBrowser;
