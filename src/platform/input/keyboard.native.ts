/** The phone's keyboard. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Keyboard as PhoneKeyboard, type KeyboardTypeOptions, Platform, type TextInputInstance } from 'react-native';

import { appUnfocused } from '../appState';
import { runAfter } from '../timers';
import type { Keyboard, FocusListeners } from './keyboard';

const hiddenListeners = new Set<() => void>();
const notifyHidden = () => hiddenListeners.forEach(listener => listener());
/** Ends the visit to the field that has the focus. */
let blurCurrentField: (() => void) | undefined;
let lastFocusTime = -Infinity;

function endTyping(): void {
  blurCurrentField?.();
  notifyHidden();
  // Android's back key hides the keyboard and leaves the focus: the next tap into the field would begin no visit.
  PhoneKeyboard.dismiss();
}

/** A keyboard takes fewer ms to slide away. Its end is told only then, when a dialog's field may have the focus already. */
const slideDuration = 500;
PhoneKeyboard.addListener('keyboardDidHide', () => {
  if (performance.now() - lastFocusTime <= slideDuration) return;
  const fieldAtHide = blurCurrentField;
  endAfter(focusChangeDelay, () => blurCurrentField === fieldAtHide && endTyping());
});

/**
 * Who goes to another app has not finished typing: the system takes the keyboard along, and the field keeps its entry. The
 * app may hear of the keyboard some ms before it hears that it goes too, or only when it is back.
 */
const focusChangeDelay = 200;
let lastReturnTime = -Infinity;
let cancelPendingEnd: (() => void) | undefined;
appUnfocused.onChange(isElsewhere => {
  if (isElsewhere) cancelPendingEnd?.();
  else lastReturnTime = performance.now();
});
function endAfter(ms: number, callback: () => void): void {
  if (appUnfocused.value || performance.now() - lastReturnTime <= slideDuration) return;
  cancelPendingEnd?.();
  cancelPendingEnd = runAfter(ms, callback);
}

/** Within so many ms after one field is left, the next is entered. */
const nextFieldDelay = 50;

export const keyboard = {
  onHidden(listener) {
    hiddenListeners.add(listener);
    return () => void hiddenListeners.delete(listener);
  },
  onVisibilityChange(listener) {
    const showSubscription = PhoneKeyboard.addListener('keyboardDidShow', () => listener(true));
    const hideSubscription = PhoneKeyboard.addListener('keyboardDidHide', () => listener(false));
    return () => {
      showSubscription.remove();
      hideSubscription.remove();
    };
  },
  dismiss: () => blurCurrentField && endTyping(),
} satisfies Keyboard;

/** The phone's own word of a lost focus comes late: after the command of the tap that ended the typing. */
export function useFocusListeners(listeners: FocusListeners): FocusListeners {
  const latestListeners = useRef(listeners);
  useLayoutEffect(() => {
    latestListeners.current = listeners;
  });
  const [blurField] = useState(() => {
    const blurIfCurrent = () => {
      if (blurCurrentField !== blurIfCurrent) return;
      blurCurrentField = undefined;
      latestListeners.current.onBlur?.();
    };
    return blurIfCurrent;
  });
  // A field that goes away tells nothing: its page knows whether what stood there counts.
  useEffect(() => () => void (blurCurrentField === blurField && (blurCurrentField = undefined)), [blurField]);
  return {
    onFocus() {
      blurCurrentField?.();
      blurCurrentField = blurField;
      lastFocusTime = performance.now();
      latestListeners.current.onFocus?.();
    },
    onBlur() {
      if (blurCurrentField !== blurField || appUnfocused.value) return;
      blurField();
      // Whoever types on a connected keyboard sees none that could go.
      endAfter(nextFieldDelay, () => blurCurrentField ?? notifyHidden());
    },
  };
}

export const selectAll = (field: TextInputInstance | null, length: number) => field?.setSelection(0, length);

/** On a phone no button takes a field's focus. */
export const keepKeyboardProps: object = {};

/** Android lacks the one type, and the other has no minus on an iPhone. */
export const numberKeyboard: KeyboardTypeOptions = Platform.OS === 'ios' ? 'numbers-and-punctuation' : 'numeric';
