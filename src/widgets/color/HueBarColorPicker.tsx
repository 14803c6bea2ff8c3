/** A color picker without a wheel, for small spaces: sliders for hue and brightness, and swatches. */
import { BrightnessBar, HueBar } from './ColorBar';
import { basicColors, PickerCard, type PickerStyleProps } from './PickerCard';
import { type PickedColorProps, usePickedColor } from './usePickedColor';

export type HueBarColorPickerProps = PickedColorProps & PickerStyleProps;

const defaultPalette = [...basicColors, '#ffffff'];

export function HueBarColorPicker({
  palette = defaultPalette,
  swatches = true,
  swatchesLast = true,
  ...props
}: HueBarColorPickerProps) {
  const pickedColor = usePickedColor(props);
  // Unlike in `ColorPicker`, a false `swatchesLast` hides the swatches.
  return (
    <PickerCard {...props} palette={palette} pickedColor={pickedColor} swatches={swatches && swatchesLast}>
      <HueBar pickedColor={pickedColor} barProps={props} />
      <BrightnessBar pickedColor={pickedColor} barProps={props} />
    </PickerCard>
  );
}
