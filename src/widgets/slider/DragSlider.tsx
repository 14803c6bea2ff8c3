/** A horizontal slider that can be dragged, but not tapped. After the release, it shows its `value` prop again. */
import { useRef } from 'react';

import { TouchArea } from '../TouchArea';
import { valueAtPosition } from './sliderScale';
import { type SliderStyleProps, Track } from './Track';
import { type SliderValueProps, useSliderValue } from './useSliderValue';

export type DragSliderProps = SliderValueProps & SliderStyleProps;

export function DragSlider(props: DragSliderProps) {
  const { scale, fraction, startSliding, moveTo, touchAreaProps } = useSliderValue(props);
  const width = useRef(0);
  const followTouch = ({ x }: { x: number }) => {
    // Before the first layout, the width is unknown, and the slider keeps its value.
    const hasWidth = width.current > 0;
    // Unlike in `Slider`, the left edge of the thumb follows the finger, not its center.
    moveTo(hasWidth ? valueAtPosition(x, width.current, scale, props.thumbWidth) : undefined);
  };
  return (
    <Track {...props} fraction={fraction}>
      <TouchArea
        {...touchAreaProps}
        dragMode="afterSidewaysMove"
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onStart={startSliding}
        onMove={followTouch}
      />
    </Track>
  );
}
