/** The text beside a slider, which shows the value under the finger while the user moves the slider. */
import { useEffect, useRef, useState } from 'react';

import { runAfter } from '../../platform/timers';
import type { SliderValueProps } from './useSliderValue';

type SlidingHandlers = Pick<
  SliderValueProps,
  'onSlidingStart' | 'onValueChange' | 'onSlidingComplete' | 'onSlidingCancel'
>;

export interface SliderLabelOptions extends SlidingHandlers {
  formatValue: (value: number) => string;
  /** Removes the text immediately on release. By default, it stays for a moment, until the device has reported. */
  hideOnRelease?: boolean;
}

/**
 * Returns the text, or `undefined` while the reported value should be shown instead. Pass the returned `handlers` to
 * the slider. They also call the handlers in the options.
 */
export function useSliderLabel({
  formatValue,
  hideOnRelease,
  onSlidingCancel,
  ...optionalHandlers
}: SliderLabelOptions) {
  const [text, setText] = useState<string>();
  const stopTimer = useRef<() => void>(undefined);
  useEffect(() => () => stopTimer.current?.(), []);
  const handlers: SlidingHandlers = {
    onSlidingStart(value) {
      stopTimer.current?.();
      setText(formatValue(value));
      optionalHandlers.onSlidingStart?.(value);
    },
    onValueChange(value) {
      setText(formatValue(value));
      optionalHandlers.onValueChange?.(value);
    },
    onSlidingComplete(value) {
      optionalHandlers.onSlidingComplete?.(value);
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
