/**
 * The phone's keyboard. "Gone" is what many fields wait for before they take what was typed: in a browser it means that
 * no text field has the focus any more.
 */
import type { KeyboardTypeOptions, TextInputInstance } from 'react-native';

export interface Keyboard {
  onHidden(listener: () => void): () => void;
  /** The keyboard takes a part of the window, or gives it back. */
  onVisibilityChange(listener: (shown: boolean) => void): () => void;
  /** Ends the typing. When this returns, the field has been left, and whoever waits for "gone" has heard of it. */
  dismiss(): void;
}

/** What a text field tells of its focus. Each visit ends once. */
export interface FocusListeners {
  onFocus?: () => void;
  onBlur?: () => void;
}
interface FieldFocusProps extends FocusListeners {
  selectTextOnFocus?: boolean;
}

const isField = (target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** The field that the press under way enters, and all fields whose text is to be selected then. */
let fieldBeingEntered: HTMLInputElement | HTMLTextAreaElement | undefined;
const selectOnFocusFields = new WeakSet<EventTarget>();
/** It has the focus by itself, as in a dialog that has just opened: the first press enters it all the same. */
let autoFocusedField: EventTarget | undefined;

/**
 * A field keeps its selection when it is left. The next press on that text would begin to draw it, and its end take away
 * what entering the field has selected anew: the next key would join the old number.
 */
const onMouseDown = ({ target }: MouseEvent) => {
  fieldBeingEntered =
    isField(target) && (target !== document.activeElement || target === autoFocusedField) ? target : undefined;
  autoFocusedField = undefined;
  if (fieldBeingEntered) getSelection()?.removeAllRanges();
};
/** The press has put the cursor where it fell. Who has drawn over a part of the text wants that part. */
const onClick = () => {
  const field = fieldBeingEntered;
  fieldBeingEntered = undefined;
  if (!field || !selectOnFocusFields.has(field) || field !== document.activeElement) return;
  if (field.selectionStart === field.selectionEnd) field.select();
};
document.addEventListener('mousedown', onMouseDown, true);
document.addEventListener('click', onClick, true);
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
 * For a text field's focus listeners: a browser tells of a loss at once. The toolkit would select the text a moment later,
 * when the first keys may have come.
 */
export const useFocusListeners = ({ selectTextOnFocus, onFocus, onBlur }: FieldFocusProps): FieldFocusProps => ({
  selectTextOnFocus: false,
  onBlur,
  onFocus: (event?: { target: HTMLInputElement }) => {
    onFocus?.();
    if (!event || !selectTextOnFocus) return;
    selectOnFocusFields.add(event.target);
    if (event.target === fieldBeingEntered) return;
    event.target.select();
    autoFocusedField = event.target;
  },
});

/** Whatever a field holds: the next key replaces it. */
export const selectAll = (field: TextInputInstance | null, _length: number) =>
  (field as unknown as HTMLInputElement | null)?.select();

/** For what can be tapped: a browser would take a field's focus at the press, before the tap counts, and mark letters at a second one. */
export const keepKeyboardProps: object = {
  onMouseDown(event: MouseEvent) {
    if ((event.detail > 1 || isField(document.activeElement)) && !isField(event.target)) event.preventDefault();
  },
};

/** Has digits, a point and a minus. */
export const numberKeyboard: KeyboardTypeOptions = 'numbers-and-punctuation';
