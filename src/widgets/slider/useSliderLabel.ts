/** Formats the value of a slider while the user moves it. */
import { useEffect, useRef, useState } from 'react';

import { runAfter } from '../../platform/timers';
import type { SliderValueProps } from './useSliderValue';

type SlidingHandlers = Pick<
  SliderValueProps,
  'onSlidingStart' | 'onValueChange' | 'onSlidingComplete' | 'onSlidingCancel'
>;

export interface SliderLabelOptions extends SlidingHandlers {
  formatValue: (value: number) => string;
  /** Removes the text immediately on release. By default it stays for a moment, until the device has reported. */
  hideOnRelease?: boolean;
}

/**
 * Returns the text, or `undefined` while the owner should show its own value. Pass the returned `handlers` to the
 * slider: they also call the handlers in the options.
 */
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
