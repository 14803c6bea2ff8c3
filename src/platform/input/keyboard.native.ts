/** The phone's keyboard. */
import { Keyboard as PhoneKeyboard } from 'react-native';

import type { Keyboard } from './keyboard';

export const keyboard = {
  onGone(listener) {
    const subscription = PhoneKeyboard.addListener('keyboardDidHide', listener);
    return () => subscription.remove();
  },
  onShown(listener) {
    const shown = PhoneKeyboard.addListener('keyboardDidShow', () => listener(true));
    const hidden = PhoneKeyboard.addListener('keyboardDidHide', () => listener(false));
    return () => {
      shown.remove();
      hidden.remove();
    };
  },
  dismiss: () => PhoneKeyboard.dismiss(),
} satisfies Keyboard;

/** On a phone no button takes a field's focus. */
export const keyboardStays: object = {};
