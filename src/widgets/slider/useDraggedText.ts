/** The text of the value under a slider's thumb. It outlasts the release, so that the device has time to report. */
import { useEffect, useRef, useState } from 'react';

import type { HeldValueProps } from './useHeldValue';

type Handlers = Pick<HeldValueProps, 'onSlidingStart' | 'onValueChange' | 'onSlidingComplete' | 'onSlidingCancel'>;

export interface Dragging extends Handlers {
  textOf: (value: number) => string;
  /** The text goes with the finger. */
  dropsAtOnce?: boolean;
}

/** No text while the owner's own is to be shown; `handlers` go to the slider in place of the owner's. */
export function useDraggedText({ textOf, dropsAtOnce, onSlidingCancel, ...owner }: Dragging) {
  const [text, setText] = useState<string>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const handlers: Handlers = {
    onSlidingStart(value) {
      clearTimeout(timer.current);
      setText(textOf(value));
      owner.onSlidingStart?.(value);
    },
    onValueChange(value) {
      setText(textOf(value));
      owner.onValueChange?.(value);
    },
    onSlidingComplete(value) {
      owner.onSlidingComplete?.(value);
      if (dropsAtOnce) setText(undefined);
      else timer.current = setTimeout(() => setText(undefined), 600);
    },
    onSlidingCancel() {
      setText(undefined);
      onSlidingCancel?.();
    },
  };
  return { text, handlers };
}
