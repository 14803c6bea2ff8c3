/** The phone's keyboard. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Keyboard as PhoneKeyboard, type KeyboardTypeOptions, Platform, type TextInputInstance } from 'react-native';

import { appUnfocused } from '../appState';
import { runAfter } from '../timers';
import type { FieldFocusProps, FocusListeners, Keyboard } from './keyboard';

const hiddenListeners = new Set<() => void>();
const notifyHidden = () => hiddenListeners.forEach(listener => listener());
interface TextField {
  /** Runs the field's `onBlur`, but only once after each `onFocus`. Doesn't remove the focus: the phone does that. */
  reportBlur(): void;
}
/** The text field that has the focus. `undefined` as soon as its `onBlur` runs. */
let focusedField: TextField | undefined;
let lastFocusTime = -Infinity;

function endTyping(): void {
  focusedField?.reportBlur();
  notifyHidden();
  // Android's back key hides the keyboard, but the field keeps the focus. The next tap into the field would then not
  // run `onFocus`.
  PhoneKeyboard.dismiss();
}

/**
 * The longest time that the keyboard needs to slide out, in ms. `keyboardDidHide` comes only afterwards, when a field
 * in a dialog may already have the focus.
 */
const slideDuration = 500;
PhoneKeyboard.addListener('keyboardDidHide', () => {
  if (performance.now() - lastFocusTime <= slideDuration) return;
  const fieldWhenHidden = focusedField;
  runUnlessAppLeft(focusChangeDelay, () => {
    if (focusedField === fieldWhenHidden) endTyping();
  });
});

/**
 * The delay before a hidden keyboard counts as the end of typing, in ms. When the user switches to another app, the
 * system hides the keyboard, but the user hasn't finished typing, and the field must keep its entry. `keyboardDidHide`
 * may come shortly before the app loses the focus, or only after the return.
 */
const focusChangeDelay = 200;
let lastReturnTime = -Infinity;
let cancelPendingEnd: (() => void) | undefined;
appUnfocused.onChange(isElsewhere => {
  if (isElsewhere) cancelPendingEnd?.();
  else lastReturnTime = performance.now();
});
/**
 * Runs `callback` after `ms`, and cancels the previous call. Does nothing if the app loses the focus before, or has
 * only just got it back, because the keyboard then disappears without the user having finished typing.
 */
function runUnlessAppLeft(ms: number, callback: () => void): void {
  if (appUnfocused.value || performance.now() - lastReturnTime <= slideDuration) return;
  cancelPendingEnd?.();
  cancelPendingEnd = runAfter(ms, callback);
}

/** The longest time from leaving a field until the next field gets the focus, in ms. */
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
  dismiss() {
    if (focusedField) endTyping();
  },
} satisfies Keyboard;

/** On iPhones, the event also contains the field's text. */
interface FieldFocusEvent {
  target: TextInputInstance;
  nativeEvent: { text?: string };
}

/**
 * Wraps the focus listeners of a text field, so that `onBlur` runs early enough. The phone reports the lost focus late:
 * when the user ends the typing by tapping a button, the button's command would be sent first.
 */
export function useFocusListeners({ autoFocus, selectTextOnFocus, ...listeners }: FieldFocusProps): FocusListeners {
  /** An iPhone selects the text after a tap, but not if the field gets the focus because of `autoFocus`. */
  const needsSelection = useRef(Platform.OS === 'ios' && autoFocus && selectTextOnFocus);
  const latestListeners = useRef(listeners);
  useLayoutEffect(() => {
    latestListeners.current = listeners;
  });
  const [field] = useState(() => {
    const newField: TextField = {
      reportBlur() {
        if (focusedField !== newField) return;
        focusedField = undefined;
        latestListeners.current.onBlur?.();
      },
    };
    return newField;
  });
  // `onBlur` doesn't run when a field is unmounted: its screen knows whether the entry counts.
  useEffect(
    () => () => {
      if (focusedField === field) focusedField = undefined;
    },
    [field],
  );
  return {
    onFocus(event?: FieldFocusEvent) {
      focusedField?.reportBlur();
      focusedField = field;
      lastFocusTime = performance.now();
      if (needsSelection.current && event?.nativeEvent.text) selectAll(event.target, event.nativeEvent.text.length);
      needsSelection.current = false;
      latestListeners.current.onFocus?.();
    },
    onBlur() {
      if (focusedField !== field || appUnfocused.value) return;
      field.reportBlur();
      // With a connected hardware keyboard, `keyboardDidHide` never comes.
      runUnlessAppLeft(nextFieldDelay, () => {
        if (!focusedField) notifyHidden();
      });
    },
  };
}

export const selectAll = (field: TextInputInstance | null, length: number) => field?.setSelection(0, length);

/** Empty on a phone, where a button doesn't take the focus from a text field. */
export const keepKeyboardProps: object = {};

/** Android doesn't support `numbers-and-punctuation`, and on an iPhone, `numeric` has no minus key. */
export const numberKeyboard: KeyboardTypeOptions = Platform.OS === 'ios' ? 'numbers-and-punctuation' : 'numeric';
