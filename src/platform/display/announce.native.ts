/** Makes the phone's screen reader say a text. React Native doesn't do this for views with the role "status". */
import { AccessibilityInfo } from 'react-native';

import type { announce as inBrowser } from './announce';

// `queue` lets an iPhone finish the sentence about the control that the user has just tapped.
export const announce = (text =>
  AccessibilityInfo.announceForAccessibilityWithOptions(text, { queue: true })) satisfies typeof inBrowser;
