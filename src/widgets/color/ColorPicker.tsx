/** A color picker with a slider or discs for the brightness, a color wheel, and swatches. */
import { memo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Defs, Path, RadialGradient, Stop } from 'react-native-svg';

import { t } from '../../shell/i18n';
import type { Point } from '../charts/smoothCurve';
import { TouchArea } from '../TouchArea';
import { Icon } from '../Icon';
import { colors, cardPadding } from '../theme';
import { Touch } from '../Touch';
import { BrightnessBar } from './ColorBar';
import { type Hsv, hsv2Hex, colorAtWheelPoint, snapToCenterOrRim } from './colors';
import { BrightnessDiscs } from './BrightnessDiscs';
import { PickerCard, type PickerStyleProps } from './PickerCard';
import { type PickedColorProps, usePickedColor } from './usePickedColor';

export interface ColorPickerProps extends PickedColorProps, PickerStyleProps {
  /** Shows only the power button and the swatches. */
  swatchesOnly?: boolean;
  /** Shows discs of different brightness instead of the slider. */
  discrete?: boolean;
  /** The number of discs. */
  discreteLength?: number;
  sliderHidden?: boolean;
  /**
   * Selects exactly the color under the finger. By default, the saturation becomes 0 near the center of the wheel and
   * 100 near its rim.
   */
  noSnap?: boolean;
  /** A touch on the wheel sets the brightness to 100 %. */
  autoResetSlider?: boolean;
  /** The space for the thumb, in points. Half of it is left free on each side of the wheel. */
  thumbSize?: number;
}

export function ColorPicker({
  swatches = true,
  swatchesOnly,
  discrete,
  discreteLength = 10,
  sliderHidden,
  noSnap,
  autoResetSlider,
  thumbSize = 2 * cardPadding,
  ...props
}: ColorPickerProps) {
  const pickedColor = usePickedColor(props);
  const { color, changeColor, completeColorChange } = pickedColor;
  const withBrightness = (v: number) => ({ ...color, v });
  const brightnessControl = discrete ? (
    <BrightnessDiscs
      color={color}
      count={discreteLength}
      row={props.row}
      hitSlop={props.swatchesHitSlop}
      onChoice={v => {
        changeColor(withBrightness(v));
        completeColorChange(withBrightness(v));
      }}
    />
  ) : (
    <BrightnessBar pickedColor={pickedColor} barProps={props} />
  );
  return (
    <PickerCard {...props} pickedColor={pickedColor} swatches={swatches || swatchesOnly}>
      {swatchesOnly || sliderHidden ? null : brightnessControl}
      {swatchesOnly ? null : (
        <Wheel
          color={autoResetSlider ? withBrightness(100) : color}
          margin={thumbSize / 2}
          onStart={props.onInteractionStart}
          onChange={changeColor}
          onComplete={newColor => completeColorChange(noSnap ? newColor : snapToCenterOrRim(newColor))}
          onReset={() => completeColorChange({ h: 0, s: 0, v: color.v })}
        />
      )}
    </PickerCard>
  );
}

interface WheelProps {
  /** The current color. A color that is picked on the wheel gets the same brightness (`v`). */
  color: Hsv;
  margin: number;
  onStart?: () => void;
  onChange: (color: Hsv) => void;
  onComplete: (color: Hsv) => void;
  /** Runs on a tap on the white disc in the center. */
  onReset: () => void;
}

function Wheel({ color, margin, onStart, onChange, onComplete, onReset }: WheelProps) {
  const [size, setSize] = useState(0);
  /** The last color that the current touch has picked. */
  const lastColor = useRef<Hsv>(undefined);
  const pickColor = (position: Point) => {
    const wheelColor = colorAtWheelPoint(position, size);
    if (!wheelColor) return;
    lastColor.current = { ...wheelColor, v: color.v };
    onChange(lastColor.current);
  };
  const handleTouchEnd = () => {
    onComplete(lastColor.current ?? color);
    lastColor.current = undefined;
  };
  return (
    <View
      style={[styles.wheelBox, { marginHorizontal: margin }]}
      onLayout={({ nativeEvent: { layout } }) => setSize(Math.floor(Math.min(layout.width, layout.height)))}
    >
      {size > 0 ? (
        <View style={[styles.wheel, { width: size, height: size }]}>
          <HueDisc size={size} />
          <TouchArea
            dragMode="neverScrolls"
            aria-label={t('WEATHER色盘')}
            onStart={position => {
              onStart?.();
              pickColor(position);
            }}
            onMove={pickColor}
            onEnd={handleTouchEnd}
            testID="wheel"
          />
          <Touch label={t('WEATHER白色')} onPress={onReset} style={styles.reset}>
            <Icon name="theme" size={26} color={colors.faint} />
          </Touch>
        </View>
      ) : null}
    </View>
  );
}

const pointOnRim = (hue: number) =>
  `${100 * Math.cos((hue * Math.PI) / 180)} ${-100 * Math.sin((hue * Math.PI) / 180)}`;

/**
 * The colored wheel. Its wedges overlap a little to hide the seams, and a white layer over them fades out toward the
 * rim.
 */
const HueDisc = memo(({ size }: { size: number }) => (
  <View style={styles.disc}>
    <Svg width={size} height={size} viewBox="-100 -100 200 200">
      <Defs>
        <RadialGradient id="white-center" cx={0} cy={0} r={100} gradientUnits="userSpaceOnUse">
          <Stop offset={0} stopColor="#fff" />
          <Stop offset={1} stopColor="#fff" stopOpacity={0} />
        </RadialGradient>
      </Defs>
      {Array.from({ length: 180 }, (_, wedge) => wedge * 2).map(h => (
        <Path key={h} d={`M0 0L${pointOnRim(h - 1)}L${pointOnRim(h + 2)}Z`} fill={hsv2Hex({ h, s: 100, v: 100 })} />
      ))}
      <Circle r={100} fill="url(#white-center)" />
    </Svg>
  </View>
));

const styles = StyleSheet.create({
  wheelBox: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  wheel: { position: 'absolute', alignItems: 'center', justifyContent: 'center' },
  disc: { position: 'absolute', top: 0, left: 0 },
  reset: {
    width: 60,
    height: 60,
    borderRadius: 30,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.card,
    boxShadow: '0 1px 6px rgba(31,35,41,0.2)',
  },
});
