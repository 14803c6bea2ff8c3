/** A slider for one value. */
import { Slider as PlainSlider } from '@react-native-assets/slider';
import { useLayoutEffect, useRef } from 'react';

import { colors } from './theme';

export interface SliderProps {
  label: string;
  value: number;
  min?: number;
  max: number;
  step?: number;
  disabled?: boolean;
  /** At every move. */
  onChange: (value: number) => void;
  /** When the finger leaves it. */
  onRelease: (value: number) => void;
  testID?: string;
}

export const Slider = ({ label, min = 0, max, step = 1, disabled, onChange, onRelease, ...rest }: SliderProps) => {
  // The plain slider takes its own disappearing for a release, which would send a value that nobody has settled on.
  const shown = useRef(false);
  useLayoutEffect(() => {
    shown.current = true;
    return () => void (shown.current = false);
  }, []);
  return (
    <PlainSlider
      aria-label={label}
      minimumValue={min}
      maximumValue={max}
      step={step}
      enabled={!disabled}
      onValueChange={onChange}
      onSlidingComplete={value => shown.current && onRelease(value)}
      minimumTrackTintColor={colors.accent}
      maximumTrackTintColor={colors.line}
      thumbTintColor={colors.accent}
      trackHeight={6}
      thumbSize={26}
      {...rest}
    />
  );
};
