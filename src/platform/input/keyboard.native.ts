/** The phone's keyboard. */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Keyboard as PhoneKeyboard, type KeyboardTypeOptions, Platform, type TextInputInstance } from 'react-native';

import { withoutFocus } from '../away';
import { later } from '../waiting';
import type { Keyboard, Visits } from './keyboard';

const whenGone = new Set<() => void>();
const tellGone = () => whenGone.forEach(listener => listener());
/** Ends the visit to the field that has the focus. */
let leaveField: (() => void) | undefined;
let enteredAt = -Infinity;

function endTyping(): void {
  leaveField?.();
  tellGone();
  // Android's back key hides the keyboard and leaves the focus: the next tap into the field would begin no visit.
  PhoneKeyboard.dismiss();
}

/** A keyboard takes fewer ms to slide away. Its end is told only then, when a dialog's field may have the focus already. */
const sliding = 500;
PhoneKeyboard.addListener('keyboardDidHide', () => {
  if (performance.now() - enteredAt <= sliding) return;
  const left = leaveField;
  soon(notice, () => leaveField === left && endTyping());
});

/**
 * Who goes to another app has not finished typing: the system takes the keyboard along, and the field keeps its entry. The
 * app may hear of the keyboard some ms before it hears that it goes too, or only when it is back.
 */
const notice = 200;
let returnedAt = -Infinity;
let stopEnding: (() => void) | undefined;
withoutFocus.onChange(isElsewhere => {
  if (isElsewhere) stopEnding?.();
  else returnedAt = performance.now();
});
function soon(ms: number, end: () => void): void {
  if (withoutFocus.now || performance.now() - returnedAt <= sliding) return;
  stopEnding?.();
  stopEnding = later(ms, end);
}

/** Within so many ms after one field is left, the next is entered. */
const change = 50;

export const keyboard = {
  onGone(listener) {
    whenGone.add(listener);
    return () => void whenGone.delete(listener);
  },
  onShown(listener) {
    const shown = PhoneKeyboard.addListener('keyboardDidShow', () => listener(true));
    const hidden = PhoneKeyboard.addListener('keyboardDidHide', () => listener(false));
    return () => {
      shown.remove();
      hidden.remove();
    };
  },
  dismiss: () => leaveField && endTyping(),
} satisfies Keyboard;

/** The phone's own word of a lost focus comes late: after the command of the tap that ended the typing. */
export function useVisits(visits: Visits): Visits {
  const latest = useRef(visits);
  useLayoutEffect(() => {
    latest.current = visits;
  });
  const [leave] = useState(() => {
    const end = () => {
      if (leaveField !== end) return;
      leaveField = undefined;
      latest.current.onBlur?.();
    };
    return end;
  });
  // A field that goes away tells nothing: its page knows whether what stood there counts.
  useEffect(() => () => void (leaveField === leave && (leaveField = undefined)), [leave]);
  return {
    onFocus() {
      leaveField?.();
      leaveField = leave;
      enteredAt = performance.now();
      latest.current.onFocus?.();
    },
    onBlur() {
      if (leaveField !== leave || withoutFocus.now) return;
      leave();
      // Whoever types on a connected keyboard sees none that could go.
      soon(change, () => leaveField ?? tellGone());
    },
  };
}

export const selectAll = (field: TextInputInstance | null, length: number) => field?.setSelection(0, length);

/** On a phone no button takes a field's focus. */
export const keyboardStays: object = {};

/** Android lacks the one type, and the other has no minus on an iPhone. */
export const numberKeyboard: KeyboardTypeOptions = Platform.OS === 'ios' ? 'numbers-and-punctuation' : 'numeric';
