/** The text of the value under a slider's thumb. It outlasts the release, so that the device has time to report. */
import { useEffect, useRef, useState } from 'react';

import { later } from '../../platform/waiting';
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
  const stopTimer = useRef<() => void>(undefined);
  useEffect(() => () => stopTimer.current?.(), []);
  const handlers: Handlers = {
    onSlidingStart(value) {
      stopTimer.current?.();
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
      else stopTimer.current = later(600, () => setText(undefined));
    },
    onSlidingCancel() {
      setText(undefined);
      onSlidingCancel?.();
    },
  };
  return { text, handlers };
}
