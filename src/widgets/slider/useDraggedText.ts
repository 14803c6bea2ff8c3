/** The text of the value under a slider's thumb. It outlasts the release, so that the device has time to report. */
import { useEffect, useRef, useState } from 'react';

export interface Dragging {
  textOf: (value: number) => string;
  onMove?: (value: number) => void;
  onRelease: (value: number) => void;
  /** The text goes with the finger. */
  dropsAtOnce?: boolean;
}

/** No text while the owner's own is to be shown; `handlers` are a `DragSlider`'s. */
export function useDraggedText({ textOf, onMove, onRelease, dropsAtOnce }: Dragging) {
  const [text, setText] = useState<string>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const handlers = {
    onSlidingStart(value: number) {
      clearTimeout(timer.current);
      setText(textOf(value));
    },
    onValueChange(value: number) {
      setText(textOf(value));
      onMove?.(value);
    },
    onSlidingComplete(value: number) {
      onRelease(value);
      if (dropsAtOnce) setText(undefined);
      else timer.current = setTimeout(() => setText(undefined), 600);
    },
  };
  return { text, handlers };
}
