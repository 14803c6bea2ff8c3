/** The phone's clipboard. */
import { setStringAsync } from 'expo-clipboard';

import type { Clipboard } from './clipboard';

export const clipboard = { set: text => setStringAsync(text) } satisfies Clipboard;
