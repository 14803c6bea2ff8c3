/** The phone's clipboard; in a browser the sandbox plays it. */
import { askPhone } from './askPhone';

export interface Clipboard {
  set(text: string): Promise<unknown>;
}

export const clipboard = { set: text => askPhone('clipboard.set', { text }) } satisfies Clipboard;
