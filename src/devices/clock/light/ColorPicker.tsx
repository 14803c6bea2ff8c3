/** Chooses a light's colour: a slider for its brightness, a wheel and swatches for the rest. Its owner holds the colour. */
import { memo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Defs, LinearGradient, Path, RadialGradient, Rect, Stop } from 'react-native-svg';

import { t, type TextKey } from '../../../shell/i18n';
import type { Point } from '../../../widgets/charts/curve';
import { FingerArea } from '../../../widgets/FingerArea';
import { Picture } from '../../../widgets/Picture';
import { Slider } from '../../../widgets/slider/Slider';
import { colors, radius, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { hex2Hsv, type Hsv, hsv2Hex, onWheel } from './colors';

const palette: [color: string, name: TextKey][] = [
  ['#ff0000', 'WEATHER红色'],
  ['#00ff00', 'WEATHER绿色'],
  ['#0000ff', 'WEATHER蓝色'],
  ['#ffff00', 'WEATHER黄色'],
  ['#ff00ff', 'WEATHER紫色'],
];

export interface ColorPickerProps {
  color: Hsv;
  lightOpen: boolean;
  /** While a finger moves on the wheel. */
  onColorChange: (color: Hsv) => void;
  onColorChangeComplete: (color: Hsv) => void;
  onKaiguanPress: () => void;
}

export function ColorPicker(props: ColorPickerProps) {
  const { color, lightOpen, onColorChange, onColorChangeComplete, onKaiguanPress } = props;
  const [size, setSize] = useState(0);
  /** The finger's last colour inside the rim. */
  const touched = useRef<Hsv>(undefined);
  const touch = (at: Point) => {
    const found = onWheel(at, size);
    if (found) onColorChange((touched.current = { ...found, v: color.v }));
  };
  const lift = () => {
    onColorChangeComplete(touched.current ?? color);
    touched.current = undefined;
  };
  return (
    <View style={styles.card}>
      <View style={styles.brightness}>
        <Picture name="skySun" size={30} color={colors.accent} />
        <View style={styles.slider}>
          <Bar tint={hsv2Hex({ ...color, v: 100 })} />
          <Slider
            bare
            label={t('WEATHER亮度')}
            value={color.v}
            maximumValue={100}
            onSlidingComplete={v => onColorChangeComplete({ ...color, v })}
            testID="color-brightness"
          />
        </View>
      </View>
      <View
        style={styles.wheelBox}
        onLayout={({ nativeEvent: { layout } }) => setSize(Math.floor(Math.min(layout.width, layout.height)))}
      >
        {size > 0 ? (
          <View style={[styles.wheel, { width: size, height: size }]}>
            <Wheel size={size} />
            <FingerArea
              grip="firm"
              aria-label={t('WEATHER色盘')}
              onStart={touch}
              onMove={touch}
              onEnd={lift}
              testID="wheel"
            />
            <Touch
              label={t('WEATHER白色')}
              onPress={() => onColorChangeComplete({ h: 0, s: 0, v: color.v })}
              style={styles.reset}
            >
              <Picture name="theme" size={26} color={colors.faint} />
            </Touch>
          </View>
        ) : null}
      </View>
      <Touch
        role="switch"
        label={t('SHOUSHI开关')}
        on={lightOpen}
        onPress={onKaiguanPress}
        style={[styles.power, lightOpen && styles.powerOn]}
      >
        <Picture name="power" size={30} color={colors.card} />
      </Touch>
      <View style={styles.swatches}>
        {palette.map(([backgroundColor, name]) => (
          <Touch
            key={name}
            label={t(name)}
            onPress={() => onColorChangeComplete({ ...color, ...hex2Hsv(backgroundColor), v: color.v })}
            style={[styles.swatch, { backgroundColor }]}
          />
        ))}
      </View>
    </View>
  );
}

/** From dark to the colour at its brightest. */
const Bar = ({ tint }: { tint: string }) => (
  <View style={[styles.bar, { backgroundColor: tint }]}>
    <Svg width="100%" height="100%">
      <Defs>
        <LinearGradient id="darkness">
          <Stop offset={0} stopColor="#000" />
          <Stop offset={1} stopColor="#000" stopOpacity={0} />
        </LinearGradient>
      </Defs>
      <Rect width="100%" height="100%" fill="url(#darkness)" />
    </Svg>
  </View>
);

const onRim = (hue: number) => `${100 * Math.cos((hue * Math.PI) / 180)} ${-100 * Math.sin((hue * Math.PI) / 180)}`;

/** Wedges that overlap a little, so that no seam shows, under a white that fades toward the rim. */
const Wheel = memo(({ size }: { size: number }) => (
  <View style={styles.disc}>
    <Svg width={size} height={size} viewBox="-100 -100 200 200">
      <Defs>
        <RadialGradient id="paleness" cx={0} cy={0} r={100} gradientUnits="userSpaceOnUse">
          <Stop offset={0} stopColor="#fff" />
          <Stop offset={1} stopColor="#fff" stopOpacity={0} />
        </RadialGradient>
      </Defs>
      {Array.from({ length: 180 }, (_, wedge) => wedge * 2).map(h => (
        <Path key={h} d={`M0 0L${onRim(h - 1)}L${onRim(h + 2)}Z`} fill={hsv2Hex({ h, s: 100, v: 100 })} />
      ))}
      <Circle r={100} fill="url(#paleness)" />
    </Svg>
  </View>
));

const styles = StyleSheet.create({
  card: { flex: 1, maxHeight: 600, padding: space, gap: 12, borderRadius: radius.card, backgroundColor: colors.card },
  brightness: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  slider: { flex: 1, justifyContent: 'center' },
  bar: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: 10,
    borderRadius: 5,
    overflow: 'hidden',
    pointerEvents: 'none',
    boxShadow: `0 0 0 1px ${colors.line}`,
  },
  wheelBox: { flex: 1, marginHorizontal: space, alignItems: 'center', justifyContent: 'center' },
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
  power: {
    width: 52,
    height: 52,
    borderRadius: 26,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.faint,
  },
  powerOn: { backgroundColor: colors.accentLit },
  swatches: { flexDirection: 'row', justifyContent: 'space-around' },
  swatch: { width: 44, height: 44, borderRadius: 22, borderWidth: 3, borderColor: colors.page },
});
