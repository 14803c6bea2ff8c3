/** A slider that only a moving finger moves, and that shows its owner's value again as soon as it is let go. */
import { useRef } from 'react';

import { FingerArea } from '../FingerArea';
import { valueAt } from './sliderScale';
import { type SliderLook, Track } from './Track';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

export type DragSliderProps = HeldValueProps & SliderLook;

export function DragSlider(props: DragSliderProps) {
  const { scale, share, start, moveTo, finger } = useHeldValue(props);
  const width = useRef(0);
  return (
    <Track {...props} share={share}>
      <FingerArea
        {...finger}
        grip="waits"
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onStart={start}
        onMove={({ x }) => moveTo(width.current ? valueAt(x, width.current, scale, props.thumbWidth) : undefined)}
      />
    </Track>
  );
}
