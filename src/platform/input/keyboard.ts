/**
 * The phone's keyboard. Many text fields apply their entry only when the keyboard is hidden. In a browser, it counts as
 * hidden when no text field has the focus.
 */
import type { KeyboardTypeOptions, TextInputInstance } from 'react-native';

export interface Keyboard {
  /** Runs when the keyboard is hidden, which usually means that the user has finished typing. */
  onHidden(listener: () => void): () => void;
  /** Runs when the keyboard appears or disappears, which changes the free space in the window. */
  onVisibilityChange(listener: (shown: boolean) => void): () => void;
  /** Ends the typing. When this returns, `onBlur` of the field and all `onHidden` listeners have run. */
  dismiss(): void;
}

/** The focus events of a text field. After each `onFocus`, `onBlur` runs only once. */
export interface FocusListeners {
  onFocus?: () => void;
  onBlur?: () => void;
}
export interface FieldFocusProps extends FocusListeners {
  autoFocus?: boolean;
  selectTextOnFocus?: boolean;
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/**
 * The text field that gets the focus from the current mouse press. `undefined` after the press, and for a press on a
 * field that already had the focus.
 */
let fieldFocusedByPress: HTMLInputElement | HTMLTextAreaElement | undefined;
/** All fields that select their text when they get the focus. */
const selectOnFocusFields = new WeakSet<EventTarget>();
/**
 * A field that got the focus without a mouse press, for example in a dialog that has just opened. The first press on it
 * is handled as if it focused the field.
 */
let autoFocusedField: EventTarget | undefined;

/**
 * Runs before a mouse press focuses a text field. Remembers the field for `selectTextAfterMousePress`, and removes
 * its old selection, which a field keeps when it loses the focus. Otherwise, a press on the selected text would start
 * to drag the text, and the end of the press would remove the new selection. The next key would then be added to the
 * old number instead of replacing it.
 */
const preparePressedField = ({ target }: MouseEvent) => {
  const getsFocus = target !== document.activeElement || target === autoFocusedField;
  fieldFocusedByPress = isField(target) && getsFocus ? target : undefined;
  autoFocusedField = undefined;
  if (fieldFocusedByPress) getSelection()?.removeAllRanges();
};
/**
 * Selects the whole text after a mouse press has focused the field and placed the cursor. If the user has selected a
 * part of the text with the mouse, that selection stays.
 */
const selectTextAfterMousePress = () => {
  const field = fieldFocusedByPress;
  fieldFocusedByPress = undefined;
  if (!field || !selectOnFocusFields.has(field) || field !== document.activeElement) return;
  if (field.selectionStart === field.selectionEnd) field.select();
};
// A click into a text field causes `mousedown`, then `focus` (see `useFocusListeners`), and `click` when the button
// is released. The browser places the cursor in between, so the text can only be selected at `click`.
document.addEventListener('mousedown', preparePressedField, true);
document.addEventListener('click', selectTextAfterMousePress, true);
document.addEventListener('keydown', () => (autoFocusedField = undefined), true);

export const keyboard = {
  onHidden(listener) {
    const onFocusOut = (event: FocusEvent) => {
      if (isField(event.target) && !isField(event.relatedTarget)) listener();
    };
    document.addEventListener('focusout', onFocusOut);
    return () => document.removeEventListener('focusout', onFocusOut);
  },
  onVisibilityChange: _listener => () => undefined,
  dismiss() {
    const { activeElement } = document;
    if (isField(activeElement)) (activeElement as HTMLElement).blur();
  },
} satisfies Keyboard;

/**
 * Handles `selectTextOnFocus` for a text field. React Native for Web would select the text a moment later, when the
 * user may already have typed.
 */
export const useFocusListeners = ({ selectTextOnFocus, onFocus, onBlur }: FieldFocusProps): FieldFocusProps => ({
  selectTextOnFocus: false,
  onBlur,
  onFocus: (event?: { target: HTMLInputElement }) => {
    onFocus?.();
    if (!event || !selectTextOnFocus) return;
    selectOnFocusFields.add(event.target);
    // The mouse button is still pressed. `selectTextAfterMousePress` selects the text when it is released.
    if (event.target === fieldFocusedByPress) return;
    event.target.select();
    autoFocusedField = event.target;
  },
});

/** Selects the whole text, so that the next key replaces it. */
export const selectAll = (field: TextInputInstance | null, _length: number) =>
  (field as unknown as HTMLInputElement | null)?.select();

/**
 * For buttons. Without this, a browser takes the focus from a text field as soon as the button is pressed, before the
 * tap counts. The second press of a double click would also select text.
 */
export const keepKeyboardProps: object = {
  onMouseDown(event: MouseEvent) {
    if (isField(event.target)) return;
    const isDoubleClick = event.detail > 1;
    if (isDoubleClick || isField(document.activeElement)) event.preventDefault();
  },
};

/** Has digits, a decimal point and a minus sign. */
export const numberKeyboard: KeyboardTypeOptions = 'numbers-and-punctuation';
