/**
 * Keeps the display on during an operation. Otherwise the phone turns it off after a while without a touch, and an
 * iPhone then suspends the app. In a browser, the sandbox only records this.
 */
import { callSimulatedPhone } from '../callSimulatedPhone';
import { createDisplayLock } from './createDisplayLock';

/** Returns a function that ends the operation. When all operations have ended, the display can turn off again. */
export type KeepDisplayOn = () => () => void;

export const keepDisplayOn: KeepDisplayOn = createDisplayLock(isLocked =>
  callSimulatedPhone('display.keepOn', { on: isLocked }),
);
