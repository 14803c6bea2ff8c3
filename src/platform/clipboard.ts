/** The phone's clipboard. In a browser, the sandbox simulates it. */
import { callSimulatedPhone } from './callSimulatedPhone';

export interface Clipboard {
  set(text: string): Promise<unknown>;
}

export const clipboard = { set: text => callSimulatedPhone('clipboard.set', { text }) } satisfies Clipboard;
