/** The text of the value under a slider's thumb. It outlasts the release, so that the device has time to report. */
import { useEffect, useRef, useState } from 'react';

import { runAfter } from '../../platform/timers';
import type { SliderValueProps } from './useSliderValue';

type SlidingHandlers = Pick<
  SliderValueProps,
  'onSlidingStart' | 'onValueChange' | 'onSlidingComplete' | 'onSlidingCancel'
>;

export interface SliderLabelOptions extends SlidingHandlers {
  formatValue: (value: number) => string;
  /** The text goes with the finger. */
  hideOnRelease?: boolean;
}

/** No text while the owner's own is to be shown; `handlers` go to the slider in place of the owner's. */
export function useSliderLabel({ formatValue, hideOnRelease, onSlidingCancel, ...ownerHandlers }: SliderLabelOptions) {
  const [text, setText] = useState<string>();
  const stopTimer = useRef<() => void>(undefined);
  useEffect(() => () => stopTimer.current?.(), []);
  const handlers: SlidingHandlers = {
    onSlidingStart(value) {
      stopTimer.current?.();
      setText(formatValue(value));
      ownerHandlers.onSlidingStart?.(value);
    },
    onValueChange(value) {
      setText(formatValue(value));
      ownerHandlers.onValueChange?.(value);
    },
    onSlidingComplete(value) {
      ownerHandlers.onSlidingComplete?.(value);
      if (hideOnRelease) setText(undefined);
      else stopTimer.current = runAfter(600, () => setText(undefined));
    },
    onSlidingCancel() {
      setText(undefined);
      onSlidingCancel?.();
    },
  };
  return { text, handlers };
}
