/**
 * Handles the keys of a hardware keyboard, for parts of the app that accept typing without a text field, such as the
 * keypad.
 */
import { useEffect, useRef } from 'react';

/** `handler` returns true if it has handled the key. */
export type UseKeyPress = (handler: (key: string) => boolean) => void;

export const useKeyPress: UseKeyPress = handler => {
  const latestHandler = useRef(handler);
  useEffect(() => {
    latestHandler.current = handler;
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, target } = event;
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      // If a button has the focus, Enter presses that button.
      if (key === 'Enter' && (event.repeat || (target as HTMLElement).getAttribute('role') === 'button')) return;
      if (latestHandler.current(key)) event.preventDefault();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, []);
};

/** For a button that should not get the focus from a mouse click, so that Enter still goes to the key handler. */
export const keepFocusProps: object = { onMouseDown: (event: MouseEvent) => event.preventDefault() };
