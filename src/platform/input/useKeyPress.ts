/** The keys of a real keyboard, for a layer that is typed into without a text field. */
import { useEffect, useRef } from 'react';

/** The handler says whether the key was one of its own. */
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
      // Whoever went to a button with the tab key means that button.
      if (key === 'Enter' && (event.repeat || (target as HTMLElement).getAttribute('role') === 'button')) return;
      if (latestHandler.current(key)) event.preventDefault();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => document.removeEventListener('keydown', onKeyDown);
  }, []);
};

/** For a button that a mouse leaves without the focus, so that Enter is not its own. */
export const keepFocusProps: object = { onMouseDown: (event: MouseEvent) => event.preventDefault() };
