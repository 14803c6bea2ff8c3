/** Keeps a browser's keys away from what lies below something else. On a phone the layer above does that by itself. */
import { type Ref, useEffect, useRef } from 'react';
import type { HostInstance } from 'react-native';

import { later } from '../waiting';

/** A cover lies there only for a moment. It leaves a field its focus, for the number typed before may have raised it. */
export type Above = 'nothing' | 'cover' | 'dialog';
/** For the view of one layer. */
export type UseOutOfReach = (above: Above) => Ref<HostInstance>;

const isField = (target: unknown) => target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

export const useOutOfReach: UseOutOfReach = above => {
  const layer = useRef<HTMLElement>(null);
  /** The button that had the focus, which it gets back: whoever works with the tab key would have to start at the top. */
  const lost = useRef<{ button: HTMLElement; framed: boolean }>(undefined);
  useEffect(() => {
    const below = layer.current!;
    const { activeElement, body } = document;
    if (above === 'nothing') {
      below.inert = false;
      if (lost.current && activeElement === body) {
        const { button, framed } = lost.current;
        button.focus({ preventScroll: true });
        // A browser may frame it now, though a finger had tapped it. The next tab key goes on from here all the same.
        if (!framed) button.blur();
      }
      lost.current = undefined;
      return undefined;
    }
    const decide = () => {
      const held = below.querySelector<HTMLElement>(':focus');
      if (held && !isField(held)) lost.current = { button: held, framed: held.matches(':focus-visible') };
      below.inert = above === 'dialog' || !isField(held);
    };
    if (above === 'dialog') return decide();
    // One task later: on its way from one field to the next the focus is nowhere.
    let stopTask = later(0, decide);
    const left = () => {
      stopTask();
      stopTask = later(0, decide);
    };
    below.addEventListener('focusout', left);
    return () => {
      stopTask();
      below.removeEventListener('focusout', left);
    };
  }, [above]);
  return layer as unknown as Ref<HostInstance>;
};
