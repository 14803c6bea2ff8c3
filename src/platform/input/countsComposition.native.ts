/*
 * Tells whether a text field's `maxLength` includes unfinished composition, true only on iOS.
 */
import { Platform } from 'react-native';

import type { countsComposition as inBrowser } from './countsComposition';

export const countsComposition = (Platform.OS === 'ios') satisfies typeof inBrowser;
