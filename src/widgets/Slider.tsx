/** A slider for one value. */
import { Slider as PlainSlider } from '@react-native-assets/slider';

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

export const Slider = ({ label, min = 0, max, step = 1, disabled, onChange, onRelease, ...rest }: SliderProps) => (
  <PlainSlider
    aria-label={label}
    minimumValue={min}
    maximumValue={max}
    step={step}
    enabled={!disabled}
    onValueChange={onChange}
    onSlidingComplete={onRelease}
    minimumTrackTintColor={colors.accent}
    maximumTrackTintColor={colors.line}
    thumbTintColor={colors.accent}
    trackHeight={6}
    thumbSize={26}
    {...rest}
  />
);
