/** Sliders for the brightness and the hue of a color. The track shows the colors to choose from. */
import { useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';

import { t } from '../../shell/i18n';
import { Icon, type IconName } from '../Icon';
import { Slider, type SliderProps } from '../slider/Slider';
import { VerticalSlider } from '../slider/VerticalSlider';
import { colors } from '../theme';
import { hsv2Hex } from './colors';
import type { PickerStyleProps } from './PickerCard';
import type { PickedColor } from './usePickedColor';

interface BarProps {
  pickedColor: PickedColor;
  barProps: Pick<PickerStyleProps, 'sliderSize' | 'row' | 'onInteractionStart'>;
}

export function BrightnessBar({ pickedColor: { color, changeColor, completeColorChange }, barProps }: BarProps) {
  const withBrightness = (v: number) => ({ ...color, v });
  return (
    <ColorBar
      barProps={barProps}
      icon="skySun"
      gradient={darkGradient}
      tint={hsv2Hex(withBrightness(100))}
      label={t('WEATHER亮度')}
      value={color.v}
      maximumValue={100}
      onValueChange={v => changeColor(withBrightness(v))}
      onSlidingComplete={v => completeColorChange(withBrightness(v))}
      testID="color-brightness"
    />
  );
}

export function HueBar({ pickedColor: { color, changeColor, completeColorChange }, barProps }: BarProps) {
  // The saturation becomes 100, because white looks the same with every hue.
  const withHue = (h: number) => ({ h, s: 100, v: color.v });
  return (
    <ColorBar
      barProps={barProps}
      icon="theme"
      gradient={hueGradient}
      label={t('WEATHER色相')}
      // The color wheel returns hues from -180 to 180.
      value={color.h < 0 ? color.h + 360 : color.h}
      maximumValue={360}
      onValueChange={h => changeColor(withHue(h))}
      onSlidingComplete={h => completeColorChange(withHue(h))}
      testID="color-hue"
    />
  );
}

/** The colors of the track from the slider's lowest to its highest value. */
type Gradient = readonly (readonly [color: string, opacity: number])[];

const darkGradient: Gradient = [
  ['#000', 1],
  ['#000', 0],
];
const hueGradient: Gradient = [0, 60, 120, 180, 240, 300, 360].map(h => [hsv2Hex({ h, s: 100, v: 100 }), 1]);

interface ColorBarProps extends SliderProps {
  barProps: BarProps['barProps'];
  icon: IconName;
  /** Drawn over `tint`, which is the background color of the track. */
  gradient: Gradient;
  tint?: string;
}

function ColorBar({ barProps, icon, gradient, tint, ...props }: ColorBarProps) {
  const { sliderSize = 10, row } = barProps;
  const [height, setHeight] = useState(0);
  const sliderProps = { ...props, thumbOnly: true, step: 1, onSlidingStart: () => barProps.onInteractionStart?.() };
  const barStyle = [styles.bar, { borderRadius: sliderSize / 2, backgroundColor: tint }];
  const barIcon = <Icon name={icon} size={30} color={colors.accent} />;
  // The keys differ, so that React creates new views when `row` changes: in browsers, a view that first
  // had no `onLayout` never gets it.
  return row ? (
    <View key="vertical" style={styles.column}>
      {barIcon}
      <View style={styles.sliderArea} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
        <View style={[barStyle, styles.verticalBar, { width: sliderSize, marginLeft: -sliderSize / 2 }]}>
          <GradientFill gradient={gradient} isVertical />
        </View>
        <VerticalSlider {...sliderProps} height={height} />
      </View>
    </View>
  ) : (
    <View key="horizontal" style={styles.row}>
      {barIcon}
      <View style={styles.slider}>
        <View style={[barStyle, styles.horizontalBar, { height: sliderSize }]}>
          <GradientFill gradient={gradient} />
        </View>
        <Slider {...sliderProps} />
      </View>
    </View>
  );
}

function GradientFill({ gradient, isVertical }: { gradient: Gradient; isVertical?: boolean }) {
  // In a browser, an id must be unique among all SVGs of the page.
  const id = `shade${useId().replace(/\W/g, '')}`;
  const direction = isVertical ? { x1: 0, y1: 1, x2: 0, y2: 0 } : {};
  return (
    <Svg width="100%" height="100%">
      <Defs>
        <LinearGradient id={id} {...direction}>
          {gradient.map(([color, opacity], n) => {
            const offset = n / (gradient.length - 1);
            return <Stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />;
          })}
        </LinearGradient>
      </Defs>
      <Rect width="100%" height="100%" fill={`url(#${id})`} />
    </Svg>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  slider: { flex: 1, justifyContent: 'center' },
  column: { width: 44, alignItems: 'center', gap: 12 },
  sliderArea: { flex: 1, alignSelf: 'stretch' },
  bar: {
    position: 'absolute',
    overflow: 'hidden',
    pointerEvents: 'none',
    boxShadow: `0 0 0 1px ${colors.line}`,
  },
  horizontalBar: { left: 0, right: 0 },
  verticalBar: { top: 0, bottom: 0, left: '50%' },
});
