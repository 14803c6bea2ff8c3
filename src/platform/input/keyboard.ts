/**
 * The phone's keyboard. "Gone" is what many fields wait for before they take what was typed: in a browser it means that
 * no text field has the focus any more.
 */
import type { KeyboardTypeOptions, TextInputInstance } from 'react-native';

export interface Keyboard {
  onGone(listener: () => void): () => void;
  /** The keyboard takes a part of the window, or gives it back. */
  onShown(listener: (shown: boolean) => void): () => void;
  /** Ends the typing. When this returns, the field has been left, and whoever waits for "gone" has heard of it. */
  dismiss(): void;
}

/** What a text field tells of its focus. Each visit ends once. */
export interface Visits {
  onFocus?: () => void;
  onBlur?: () => void;
}
interface Entry extends Visits {
  selectTextOnFocus?: boolean;
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** The field that the press under way enters, and all fields whose text is to be selected then. */
let entered: HTMLInputElement | HTMLTextAreaElement | undefined;
const selecting = new WeakSet<EventTarget>();
/** It has the focus by itself, as in a dialog that has just opened: the first press enters it all the same. */
let untouched: EventTarget | undefined;

/**
 * A field keeps its selection when it is left. The next press on that text would begin to draw it, and its end take away
 * what entering the field has selected anew: the next key would join the old number.
 */
const pressed = ({ target }: MouseEvent) => {
  entered = isField(target) && (target !== document.activeElement || target === untouched) ? target : undefined;
  untouched = undefined;
  if (entered) getSelection()?.removeAllRanges();
};
/** The press has put the cursor where it fell. Who has drawn over a part of the text wants that part. */
const released = () => {
  const field = entered;
  entered = undefined;
  if (!field || !selecting.has(field) || field !== document.activeElement) return;
  if (field.selectionStart === field.selectionEnd) field.select();
};
document.addEventListener('mousedown', pressed, true);
document.addEventListener('click', released, true);
document.addEventListener('keydown', () => (untouched = undefined), true);

export const keyboard = {
  onGone(listener) {
    const left = (event: FocusEvent) => {
      if (isField(event.target) && !isField(event.relatedTarget)) listener();
    };
    document.addEventListener('focusout', left);
    return () => document.removeEventListener('focusout', left);
  },
  onShown: _listener => () => undefined,
  dismiss() {
    const { activeElement } = document;
    if (isField(activeElement)) (activeElement as HTMLElement).blur();
  },
} satisfies Keyboard;

/**
 * For a text field's focus listeners: a browser tells of a loss at once. The toolkit would select the text a moment later,
 * when the first keys may have come.
 */
export const useVisits = ({ selectTextOnFocus, onFocus, onBlur }: Entry): Entry => ({
  selectTextOnFocus: false,
  onBlur,
  onFocus: (event?: { target: HTMLInputElement }) => {
    onFocus?.();
    if (!event || !selectTextOnFocus) return;
    selecting.add(event.target);
    if (event.target === entered) return;
    event.target.select();
    untouched = event.target;
  },
});

/** Whatever a field holds: the next key replaces it. */
export const selectAll = (field: TextInputInstance | null, _length: number) =>
  (field as unknown as HTMLInputElement | null)?.select();

/** For what can be tapped: a browser would take a field's focus at the press, before the tap counts, and mark letters at a second one. */
export const keyboardStays: object = {
  onMouseDown(event: MouseEvent) {
    if ((event.detail > 1 || isField(document.activeElement)) && !isField(event.target)) event.preventDefault();
  },
};

/** Has digits, a point and a minus. */
export const numberKeyboard: KeyboardTypeOptions = 'numbers-and-punctuation';
