/** The colour picker where there is no room for a wheel: a slider for the hue, one for the brightness, and swatches. */
import { BrightnessBar, HueBar } from './ColorBar';
import { fiveColors, PickerCard, type PickerLook } from './PickerCard';
import { type PickedColorProps, usePickedColor } from './usePickedColor';

export type HueBarColorPickerProps = PickedColorProps & PickerLook;

const fiveAndWhite = [...fiveColors, '#ffffff'];

export function HueBarColorPicker({
  palette = fiveAndWhite,
  swatches = true,
  swatchesLast = true,
  ...props
}: HueBarColorPickerProps) {
  const picked = usePickedColor(props);
  return (
    <PickerCard {...props} palette={palette} picked={picked} swatches={swatches && swatchesLast}>
      <HueBar picked={picked} look={props} />
      <BrightnessBar picked={picked} look={props} />
    </PickerCard>
  );
}
