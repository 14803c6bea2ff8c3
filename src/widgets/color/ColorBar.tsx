/** A slider whose track shows what it chooses: a brightness, or a hue. */
import { useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Defs, LinearGradient, Rect, Stop } from 'react-native-svg';

import { t } from '../../shell/i18n';
import { Picture, type PictureName } from '../Picture';
import { Slider, type SliderProps } from '../slider/Slider';
import { UprightSlider } from '../slider/UprightSlider';
import { colors } from '../theme';
import { hsv2Hex } from './colors';
import type { PickerLook } from './PickerCard';
import type { Picked } from './usePickedColor';

interface BarProps {
  picked: Picked;
  look: Pick<PickerLook, 'sliderSize' | 'row' | 'onInteractionStart'>;
}

export function BrightnessBar({ picked: { color, change, complete }, look }: BarProps) {
  const at = (v: number) => ({ ...color, v });
  return (
    <ColorBar
      look={look}
      picture="skySun"
      shade={darkness}
      tint={hsv2Hex(at(100))}
      label={t('WEATHER亮度')}
      value={color.v}
      maximumValue={100}
      onValueChange={v => change(at(v))}
      onSlidingComplete={v => complete(at(v))}
      testID="color-brightness"
    />
  );
}

export function HueBar({ picked: { color, change, complete }, look }: BarProps) {
  // Whoever chooses a hue wants to see it: white has none.
  const at = (h: number) => ({ h, s: 100, v: color.v });
  return (
    <ColorBar
      look={look}
      picture="theme"
      shade={hues}
      label={t('WEATHER色相')}
      value={color.h < 0 ? color.h + 360 : color.h}
      maximumValue={360}
      onValueChange={h => change(at(h))}
      onSlidingComplete={h => complete(at(h))}
      testID="color-hue"
    />
  );
}

/** From the low end to the high one. */
type Shade = readonly (readonly [color: string, opacity: number])[];

const darkness: Shade = [
  ['#000', 1],
  ['#000', 0],
];
const hues: Shade = [0, 60, 120, 180, 240, 300, 360].map(h => [hsv2Hex({ h, s: 100, v: 100 }), 1]);

interface ColorBarProps extends SliderProps {
  look: BarProps['look'];
  picture: PictureName;
  /** Lies over the tint. */
  shade: Shade;
  tint?: string;
}

function ColorBar({ look, picture, shade, tint, ...props }: ColorBarProps) {
  const { sliderSize = 10, row } = look;
  const [height, setHeight] = useState(0);
  const slider = { ...props, bare: true, step: 1, onSlidingStart: () => look.onInteractionStart?.() };
  const bar = [styles.bar, { borderRadius: sliderSize / 2, backgroundColor: tint }];
  const icon = <Picture name={picture} size={30} color={colors.accent} />;
  // Each has a key of its own: a browser tells its height only to a new one.
  return row ? (
    <View key="upright" style={styles.column}>
      {icon}
      <View style={styles.way} onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}>
        <View style={[bar, styles.upright, { width: sliderSize, marginLeft: -sliderSize / 2 }]}>
          <Shading shade={shade} upright />
        </View>
        <UprightSlider {...slider} height={height} />
      </View>
    </View>
  ) : (
    <View key="lying" style={styles.row}>
      {icon}
      <View style={styles.slider}>
        <View style={[bar, styles.lying, { height: sliderSize }]}>
          <Shading shade={shade} />
        </View>
        <Slider {...slider} />
      </View>
    </View>
  );
}

function Shading({ shade, upright }: { shade: Shade; upright?: boolean }) {
  const id = `shade${useId().replace(/\W/g, '')}`;
  const way = upright ? { x1: 0, y1: 1, x2: 0, y2: 0 } : {};
  return (
    <Svg width="100%" height="100%">
      <Defs>
        <LinearGradient id={id} {...way}>
          {shade.map(([color, opacity], n) => {
            const offset = n / (shade.length - 1);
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
  way: { flex: 1, alignSelf: 'stretch' },
  bar: {
    position: 'absolute',
    overflow: 'hidden',
    pointerEvents: 'none',
    boxShadow: `0 0 0 1px ${colors.line}`,
  },
  lying: { left: 0, right: 0 },
  upright: { top: 0, bottom: 0, left: '50%' },
});
