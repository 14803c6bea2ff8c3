/** A temperature on an arc from cold to hot, in a square as wide as its place. */
import { useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Defs, LinearGradient, Path, RadialGradient, Stop } from 'react-native-svg';

import { Text } from '../../widgets/Text';
import { colors } from '../../widgets/theme';
import { rounded } from '../kit/readings/decimals';
import { splitNumber } from '../kit/readings/readings';

export interface TempArcIndicatorProps {
  lowTemp: number;
  highTemp: number;
  currentTemp: number;
  title: string;
  titleColor: string;
}

/** Degrees, clockwise from twelve o'clock. */
const [firstAngle, sweep] = [240, 240];
const stops = [
  [0, '#2060ff'],
  [0.35, '#9b40ff'],
  [0.55, '#ff86c8'],
  [0.78, '#ffaa20'],
  [1, '#ff4000'],
] as const;
const thumbColor = '#BC15CB';

function Arc({ size, share }: { size: number; share: number }) {
  // In a browser all drawings of the page share their names.
  const id = useId().replace(/\W/g, '');
  const middle = size / 2;
  const radius = middle - 22;
  const angleToXY = (angle: number) => {
    const radians = ((angle - 90) * Math.PI) / 180;
    return { cx: middle + radius * Math.cos(radians), cy: middle + radius * Math.sin(radians) };
  };
  const [from, to, thumb] = [
    angleToXY(firstAngle),
    angleToXY(firstAngle + sweep),
    angleToXY(firstAngle + share * sweep),
  ];
  return (
    <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
      <Defs>
        <LinearGradient id={`scale${id}`} x1="0" y1="0" x2="1" y2="0">
          {stops.map(([offset, color]) => (
            <Stop key={offset} offset={offset} stopColor={color} />
          ))}
        </LinearGradient>
        <RadialGradient id={`glow${id}`}>
          <Stop offset={0.2} stopColor={thumbColor} stopOpacity={0.7} />
          <Stop offset={1} stopColor={thumbColor} stopOpacity={0} />
        </RadialGradient>
      </Defs>
      <Circle cx={middle} cy={middle} r={radius - 12} fill="none" stroke="#dddddd" strokeWidth={1.2} />
      <Path
        d={`M${from.cx} ${from.cy} A${radius} ${radius} 0 1 1 ${to.cx} ${to.cy}`}
        fill="none"
        stroke={`url(#scale${id})`}
        strokeWidth={12}
        strokeLinecap="round"
      />
      <Circle {...thumb} r={20} fill={`url(#glow${id})`} />
      <Circle {...thumb} r={8} fill={thumbColor} stroke={colors.card} strokeWidth={2} />
    </Svg>
  );
}

export function TempArcIndicator({ lowTemp, highTemp, currentTemp, title, titleColor }: TempArcIndicatorProps) {
  const [size, setSize] = useState(0);
  const { integer, fraction } = splitNumber(rounded(currentTemp, 1));
  const font = (of400: number) => ({ fontSize: (of400 * size) / 400 });
  // The digits keep their size until the ring grows too narrow for them.
  const digits = (full: number) => ({ fontSize: full * Math.min(1, size / 210) });
  const end = (word: string, temp: number, color: string) => (
    <View style={styles.middle}>
      <Text style={[font(30), styles.bold, { color }]}>{word}</Text>
      <Text style={[font(28), { color }]}>{`${temp}°C`}</Text>
    </View>
  );
  return (
    <View style={[styles.square, styles.middle]} onLayout={({ nativeEvent }) => setSize(nativeEvent.layout.width)}>
      {size ? (
        <>
          <Arc size={size} share={Math.min(Math.max((currentTemp - lowTemp) / (highTemp - lowTemp), 0), 1)} />
          <Text style={[font(36), styles.bold, { color: titleColor }]}>{title}</Text>
          <View accessible aria-label={`${integer}.${fraction}℃`} style={styles.reading} testID="temperature">
            <Text style={[digits(40), styles.bold]}>{`${integer}.`}</Text>
            <View>
              <Text style={[digits(16), styles.unit]}>℃</Text>
              <Text style={[digits(16), styles.bold]}>{fraction}</Text>
            </View>
          </View>
          <View style={styles.ends}>
            {end('Low', lowTemp, colors.cool)}
            {end('High', highTemp, colors.bad)}
          </View>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  square: { width: '100%', aspectRatio: 1 },
  middle: { alignItems: 'center', justifyContent: 'center' },
  reading: { flexDirection: 'row', alignItems: 'center' },
  bold: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  unit: { color: colors.quiet },
  ends: { position: 'absolute', left: 4, right: 4, bottom: 8, flexDirection: 'row', justifyContent: 'space-between' },
});
