/** A value on an arc from cold to hot between two bounds, with a title above it and what the device is doing below. */
import { memo, type ReactNode, useId, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Defs, FeGaussianBlur, Filter, LinearGradient, Path, Stop } from 'react-native-svg';

import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { rounded } from '../../kit/readings/decimals';
import { SplitReading } from '../SplitReading';
import { angleOf, highEnd, lowEnd, pointAt } from './arc';

export interface TempArcProps {
  /** What nobody knows reads "--". */
  lowTemp: string | undefined;
  highTemp: string | undefined;
  currentTemp: string | undefined;
  wenDuDanWei: string;
  title: string | undefined;
  titleColor: string;
  /** What a screen reader says of a tap on the value. */
  action: string;
  callBack: () => void;
  /** Below the value. */
  children?: ReactNode;
}

const shades = [
  [0, '#2060ff'],
  [0.35, '#9b40ff'],
  [0.55, '#ff86c8'],
  [0.78, '#ffaa20'],
  [1, '#ff4000'],
] as const;
const knobColor = '#BC15CB';

const Arc = memo(function Drawing({ size, angle }: { size: number; angle: number }) {
  // Covered screens stay drawn, and an id counts for the whole page.
  const id = useId().replace(/\W/g, '');
  const outer = size / 2 - 16;
  const radius = outer - 4;
  const [from, to, knob] = [
    pointAt(lowEnd, radius, size),
    pointAt(highEnd, radius, size),
    pointAt(angle, radius, size),
  ];
  return (
    <Svg width={size} height={size} style={StyleSheet.absoluteFill}>
      <Defs>
        <LinearGradient id={`arc${id}`} x1="0" y1="0" x2="1" y2="0">
          {shades.map(([offset, color]) => (
            <Stop key={color} offset={offset} stopColor={color} />
          ))}
        </LinearGradient>
        <Filter id={`glow${id}`} x="-100%" y="-100%" width="300%" height="300%">
          <FeGaussianBlur stdDeviation={6} />
        </Filter>
      </Defs>
      <Circle cx={size / 2} cy={size / 2} r={outer - 14} fill="none" stroke={colors.line} strokeWidth={1.2} />
      <Path
        d={`M${from.cx} ${from.cy}A${radius} ${radius} 0 1 1 ${to.cx} ${to.cy}`}
        fill="none"
        stroke={`url(#arc${id})`}
        strokeWidth={8}
        strokeLinecap="round"
      />
      <Circle {...knob} r={9.6} fill={knobColor} filter={`url(#glow${id})`} />
      <Circle {...knob} r={8} fill={knobColor} stroke={colors.card} strokeWidth={2} />
    </Svg>
  );
});

export function TempArcIndicatorK8(props: TempArcProps) {
  const { lowTemp, highTemp, currentTemp, wenDuDanWei, title, titleColor, action, callBack, children } = props;
  const [containerSize, setContainerSize] = useState(0);
  const k = containerSize / 400;
  const value = rounded(currentTemp, 1);
  const withUnit = (text: string | undefined) => (text === undefined ? '--' : text + wenDuDanWei);
  return (
    <View
      style={styles.square}
      onLayout={({ nativeEvent }) => setContainerSize(nativeEvent.layout.width || containerSize)}
    >
      {containerSize ? (
        <>
          <Arc size={containerSize} angle={angleOf(currentTemp, lowTemp, highTemp)} />
          <Text numberOfLines={1} style={[styles.title, { fontSize: 32 * k, color: titleColor }]} testID="fault">
            {title}
          </Text>
          <Touch label={`${withUnit(value)} ${action}`} onPress={callBack} reach={12}>
            <SplitReading value={value} unit={wenDuDanWei} large={80 * k} small={30 * k} />
          </Touch>
          {children}
          <View style={styles.bounds}>
            <Text style={{ fontSize: 28 * k, color: colors.cool }}>{withUnit(lowTemp)}</Text>
            <Text style={{ fontSize: 28 * k, color: colors.bad }}>{withUnit(highTemp)}</Text>
          </View>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  square: { width: '100%', aspectRatio: 1, alignItems: 'center', justifyContent: 'center' },
  title: { fontWeight: '600' },
  bounds: {
    position: 'absolute',
    left: 5,
    right: 5,
    bottom: 20,
    flexDirection: 'row',
    justifyContent: 'space-between',
  },
});
