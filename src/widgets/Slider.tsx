/** A slider for one value. */
import { Slider as PlainSlider } from '@react-native-assets/slider';
import { useLayoutEffect, useRef, useState } from 'react';

import { colors } from './theme';

export interface SliderProps {
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  disabled?: boolean;
  /** Only a white thumb, over a track that its owner draws. */
  bare?: boolean;
  /** When the finger comes down on it. */
  onStart?: () => void;
  /** At every move. */
  onChange: (value: number) => void;
  /** When the finger leaves it. */
  onRelease: (value: number) => void;
  testID?: string;
}

export function Slider({
  label,
  value,
  min = 0,
  max,
  step = 1,
  disabled,
  bare,
  onStart,
  onChange,
  onRelease,
  testID,
}: SliderProps) {
  /** The value from before the touch: a report that comes meanwhile must not pull the thumb from under the finger. */
  const [held, setHeld] = useState<number>();
  // The plain slider takes its own disappearing for a release, which would send a value that nobody has settled on.
  const shown = useRef(false);
  useLayoutEffect(() => {
    shown.current = true;
    return () => void (shown.current = false);
  }, []);
  const touched = useRef(false);
  return (
    <PlainSlider
      aria-label={label}
      value={held ?? value}
      minimumValue={min}
      maximumValue={max}
      step={step}
      enabled={!disabled}
      onSlidingStart={() => {
        touched.current = true;
        setHeld(value);
        onStart?.();
      }}
      onValueChange={moved => {
        if (touched.current) return onChange(moved);
        // A step of a screen reader, which no finger ends.
        onStart?.();
        onChange(moved);
        onRelease(moved);
      }}
      onSlidingComplete={released => {
        touched.current = false;
        if (shown.current) onRelease(released);
        setHeld(undefined);
      }}
      minimumTrackTintColor={bare ? 'transparent' : colors.accent}
      maximumTrackTintColor={bare ? 'transparent' : colors.line}
      thumbTintColor={bare ? colors.card : colors.accent}
      thumbStyle={bare ? standingOut : undefined}
      trackHeight={6}
      thumbSize={26}
      testID={testID}
    />
  );
}

const standingOut = { boxShadow: '0 1px 5px rgba(31,35,41,0.45)' };
