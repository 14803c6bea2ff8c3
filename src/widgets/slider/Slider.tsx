/**
 * A horizontal slider that jumps to the finger. The owner stores every value it gets in `onValueChange`. If the command
 * that the owner sends in `onSlidingComplete` is lost, `onValueChange` runs again with the value from before the touch.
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
  /** The value that the owner has now. A report can change it during a touch. */
  const ownerValue = useRef(0);
  useLayoutEffect(() => {
    ownerValue.current = value ?? ownerValue.current;
  }, [value]);
  const width = useRef(0);
  const changeValue = (newValue: number) => {
    if (newValue === ownerValue.current || !props.onValueChange) return;
    ownerValue.current = newValue;
    props.onValueChange(newValue);
  };
  const { scale, fraction, startSliding, isHeld, moveTo, touchAreaProps } = useSliderValue({
    ...props,
    step,
    onSlidingStart(initialValue) {
      valueBeforeTouch.current = initialValue;
      ownerValue.current = initialValue;
      props.onSlidingStart?.(initialValue);
    },
    onValueChange: changeValue,
    onSlidingComplete(chosenValue) {
      const previousValue = valueBeforeTouch.current;
      changeValue(chosenValue);
      rollBackIfLost(
        () => {
          if (isHeld()) return;
          props.onValueChange?.(previousValue);
          props.onSlidingCancel?.();
        },
        () => props.onSlidingComplete?.(chosenValue),
      );
    },
  });
  const followTouch = ({ x }: { x: number }) => {
    if (!isHeld()) startSliding();
    moveTo(width.current ? valueAtPosition(x - thumbWidth / 2, width.current, scale, thumbWidth) : undefined);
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
