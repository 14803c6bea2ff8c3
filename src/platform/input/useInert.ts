/** Keeps the keyboard focus out of a layer while another layer is above it. Phones don't need this. */
import { type Ref, useEffect, useRef } from 'react';
import type { HostInstance } from 'react-native';

import { runAfter } from '../timers';

/**
 * What is above the layer. `waiting` is the overlay that blocks the layer while a command runs. It leaves the focus in
 * a text field, because the number that the user has just typed may have caused the command.
 */
export type LayerAbove = 'nothing' | 'waiting' | 'dialog';
/** Returns the ref for the layer's view. */
export type UseInert = (layerAbove: LayerAbove) => Ref<HostInstance>;

const isField = (target: unknown) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

interface LostFocus {
  button: HTMLElement;
  hadFocusRing: boolean;
}

function restoreFocus({ button, hadFocusRing }: LostFocus): void {
  button.focus({ preventScroll: true });
  // The browser may now draw a focus ring, although the user had tapped the button. Remove the focus then; the tab key
  // still continues from this button.
  if (!hadFocusRing) button.blur();
}

export const useInert: UseInert = layerAbove => {
  const layerRef = useRef<HTMLElement>(null);
  /**
   * The button that had the focus, to give it back later. Otherwise users of the tab key would have to start at the top
   * again.
   */
  const lostFocus = useRef<LostFocus>(undefined);
  useEffect(() => {
    const element = layerRef.current!;
    const { activeElement, body } = document;
    if (layerAbove === 'nothing') {
      element.inert = false;
      if (lostFocus.current && activeElement === body) restoreFocus(lostFocus.current);
      lostFocus.current = undefined;
      return undefined;
    }
    const updateInert = () => {
      const focusedElement = element.querySelector<HTMLElement>(':focus');
      if (focusedElement && !isField(focusedElement))
        lostFocus.current = { button: focusedElement, hadFocusRing: focusedElement.matches(':focus-visible') };
      // See `LayerAbove`: a waiting overlay leaves the focus in a text field.
      element.inert = layerAbove === 'dialog' || !isField(focusedElement);
    };
    if (layerAbove === 'dialog') return updateInert();
    // Wait for one task: while the focus moves from one field to the next, no element has it.
    let cancelUpdate = runAfter(0, updateInert);
    const scheduleUpdate = () => {
      cancelUpdate();
      cancelUpdate = runAfter(0, updateInert);
    };
    element.addEventListener('focusout', scheduleUpdate);
    return () => {
      cancelUpdate();
      element.removeEventListener('focusout', scheduleUpdate);
    };
  }, [layerAbove]);
  return layerRef as unknown as Ref<HostInstance>;
};
