/** The keys of a real keyboard, for a layer that is typed into without a text field. */
import { useEffect, useRef } from 'react';

/** The handler says whether the key was one of its own. */
export type UseKeys = (handler: (key: string) => boolean) => void;

export const useKeys: UseKeys = handler => {
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  useEffect(() => {
    const pressed = (event: KeyboardEvent) => {
      const { key, target } = event;
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      // Whoever went to a button with the tab key means that button.
      if (key === 'Enter' && (event.repeat || (target as HTMLElement).getAttribute('role') === 'button')) return;
      if (latest.current(key)) event.preventDefault();
    };
    document.addEventListener('keydown', pressed);
    return () => document.removeEventListener('keydown', pressed);
  }, []);
};

/** For a button that a mouse leaves without the focus, so that Enter is not its own. */
export const noFocus: object = { onMouseDown: (event: MouseEvent) => event.preventDefault() };
