/** Keeps a browser's keys away from what lies below something else. On a phone the layer above does that by itself. */
import { type Ref, useEffect, useRef } from 'react';
import type { HostInstance } from 'react-native';

import { runAfter } from '../timers';

/** A cover lies there only for a moment. It leaves a field its focus, for the number typed before may have raised it. */
export type LayerAbove = 'nothing' | 'cover' | 'dialog';
/** For the view of one layer. */
export type UseInert = (layerAbove: LayerAbove) => Ref<HostInstance>;

const isField = (target: unknown) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

export const useInert: UseInert = layerAbove => {
  const layerRef = useRef<HTMLElement>(null);
  /** The button that had the focus, which it gets back: whoever works with the tab key would have to start at the top. */
  const lostFocus = useRef<{ button: HTMLElement; hadFocusRing: boolean }>(undefined);
  useEffect(() => {
    const element = layerRef.current!;
    const { activeElement, body } = document;
    if (layerAbove === 'nothing') {
      element.inert = false;
      if (lostFocus.current && activeElement === body) {
        const { button, hadFocusRing } = lostFocus.current;
        button.focus({ preventScroll: true });
        // A browser may frame it now, though a finger had tapped it. The next tab key goes on from here all the same.
        if (!hadFocusRing) button.blur();
      }
      lostFocus.current = undefined;
      return undefined;
    }
    const updateInert = () => {
      const focusedElement = element.querySelector<HTMLElement>(':focus');
      if (focusedElement && !isField(focusedElement))
        lostFocus.current = { button: focusedElement, hadFocusRing: focusedElement.matches(':focus-visible') };
      element.inert = layerAbove === 'dialog' || !isField(focusedElement);
    };
    if (layerAbove === 'dialog') return updateInert();
    // One task later: on its way from one field to the next the focus is nowhere.
    let cancelUpdate = runAfter(0, updateInert);
    const onFocusOut = () => {
      cancelUpdate();
      cancelUpdate = runAfter(0, updateInert);
    };
    element.addEventListener('focusout', onFocusOut);
    return () => {
      cancelUpdate();
      element.removeEventListener('focusout', onFocusOut);
    };
  }, [layerAbove]);
  return layerRef as unknown as Ref<HostInstance>;
};
