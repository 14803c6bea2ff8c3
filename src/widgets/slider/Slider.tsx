/**
 * A horizontal slider whose thumb jumps to the finger. Pass `onValueChange` if the screen also shows the value
 * elsewhere while the user slides. The parent must then store every value that it gets there. If the command that it
 * sends in `onSlidingComplete` is lost, `onValueChange` runs again with the value from before the touch.
 */
import { useLayoutEffect, useRef } from 'react';

import { rollBackIfLost } from '../../shell/links/optimisticUpdates';
import { TouchArea } from '../TouchArea';
import { thumbSize, valueAtPosition } from './sliderScale';
import { type SliderStyleProps, Track } from './Track';
import { type SliderValueProps, useSliderValue } from './useSliderValue';

export interface SliderProps extends SliderValueProps, SliderStyleProps {
  maximumValue: number;
}

/** Reacts only to a tap or a horizontal movement, because a finger that moves vertically scrolls the page. */
export function Slider({ step = 1, ...props }: SliderProps) {
  const { value, thumbWidth = thumbSize } = props;
  const valueBeforeTouch = useRef(0);
  /**
   * The value that the parent has stored: the last one from `value` or `onValueChange`. `value` can also change
   * during a touch, because of a report.
   */
  const parentValue = useRef(0);
  useLayoutEffect(() => {
    parentValue.current = value ?? parentValue.current;
  }, [value]);
  const width = useRef(0);
  /** Reports a value to the parent, unless the parent has it already. */
  const changeValue = (newValue: number) => {
    if (newValue === parentValue.current || !props.onValueChange) return;
    parentValue.current = newValue;
    props.onValueChange(newValue);
  };
  const { scale, fraction, startSliding, isHeld, moveTo, touchAreaProps } = useSliderValue({
    ...props,
    step,
    onSlidingStart(initialValue) {
      valueBeforeTouch.current = initialValue;
      parentValue.current = initialValue;
      props.onSlidingStart?.(initialValue);
    },
    onValueChange: changeValue,
    onSlidingComplete(chosenValue) {
      const previousValue = valueBeforeTouch.current;
      changeValue(chosenValue);
      const restorePreviousValue = () => {
        // The user is already choosing another value.
        if (isHeld()) return;
        props.onValueChange?.(previousValue);
        props.onSlidingCancel?.();
      };
      rollBackIfLost({ send: () => props.onSlidingComplete?.(chosenValue), onLost: restorePreviousValue });
    },
  });
  const followTouch = ({ x }: { x: number }) => {
    if (!isHeld()) startSliding();
    // Before the first layout, the width is unknown, and the slider keeps its value.
    const hasWidth = width.current > 0;
    const thumbLeft = x - thumbWidth / 2;
    moveTo(hasWidth ? valueAtPosition(thumbLeft, width.current, scale, thumbWidth) : undefined);
  };
  return (
    <Track {...props} fraction={fraction}>
      <TouchArea
        {...touchAreaProps}
        dragMode="afterSidewaysMove"
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onMove={followTouch}
        onTap={followTouch}
      />
    </Track>
  );
}
