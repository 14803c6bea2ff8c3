/**
 * The phone's keyboard. "Gone" is what many fields wait for before they take what was typed: in a browser it means that
 * no text field has the focus any more, or Enter.
 */
export interface Keyboard {
  onGone(listener: () => void): () => void;
  /** The keyboard takes a part of the window, or gives it back. */
  onShown(listener: (shown: boolean) => void): () => void;
  dismiss(): void;
}

const isField = (target: EventTarget | null) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

export const keyboard = {
  onGone(listener) {
    const left = (event: FocusEvent) => {
      if (isField(event.target) && !isField(event.relatedTarget)) listener();
    };
    const entered = (event: KeyboardEvent) => {
      if (event.key === 'Enter' && event.target instanceof HTMLInputElement && !event.isComposing) event.target.blur();
    };
    document.addEventListener('focusout', left);
    document.addEventListener('keydown', entered);
    return () => {
      document.removeEventListener('focusout', left);
      document.removeEventListener('keydown', entered);
    };
  },
  onShown: _listener => () => undefined,
  dismiss: () => (document.activeElement as HTMLElement | null)?.blur(),
} satisfies Keyboard;

/** Properties for a button whose tap must not end the typing: a browser would give it the field's focus first. */
export const keyboardStays: object = { onMouseDown: (event: Event) => event.preventDefault() };
