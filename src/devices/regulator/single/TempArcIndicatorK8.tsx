/** A value on an arc from cold to hot between two bounds, with a title above it and what the device is doing below. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { arcFraction } from '../../../widgets/charts/gauges/arcFraction';
import { HeatArc } from '../../../widgets/charts/gauges/HeatArc';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { numberOf } from '../../kit/readings/numberOf';
import { roundDecimal } from '../../kit/readings/decimals';
import { SplitReading } from '../../kit/page/SplitReading';

export interface TempArcProps {
  /** What nobody knows reads "--". */
  lowTemp: string | undefined;
  highTemp: string | undefined;
  currentTemp: string | undefined;
  wenDuDanWei: string;
  title: string | undefined;
  titleColor: string;
  /** What a screen reader says of a tap on the value. */
  actionLabel: string;
  callBack: () => void;
  /** Below the value. */
  children?: ReactNode;
}

export function TempArcIndicatorK8(props: TempArcProps) {
  const { lowTemp, highTemp, currentTemp, wenDuDanWei, title, titleColor, actionLabel, callBack, children } = props;
  const [containerSize, setContainerSize] = useState(0);
  const scale = containerSize / 400;
  const value = roundDecimal(currentTemp, 1);
  // Three digits and a sign would touch the ring.
  const valueSize = scale * (value && value.length > 5 ? 64 : 80);
  const fraction = arcFraction(numberOf(currentTemp), numberOf(lowTemp), numberOf(highTemp));
  const withUnit = (text: string | undefined) => (text === undefined ? '--' : text + wenDuDanWei);
  return (
    <View
      style={styles.square}
      onLayout={({ nativeEvent }) => setContainerSize(nativeEvent.layout.width || containerSize)}
    >
      {containerSize ? (
        <>
          <HeatArc size={containerSize} fraction={fraction} thickness={8} />
          <Text numberOfLines={1} style={[styles.title, { fontSize: 32 * scale, color: titleColor }]} testID="fault">
            {title}
          </Text>
          <Touch label={`${withUnit(value)} ${actionLabel}`} onPress={callBack} hitSlop={12} style={styles.reading}>
            <SplitReading value={value} unit={wenDuDanWei} largeFontSize={valueSize} smallFontSize={30 * scale} />
            <Icon name="calibrate" size={16} color={colors.accentDeep} />
          </Touch>
          {children}
          <View style={styles.bounds}>
            <Text style={{ fontSize: 28 * scale, color: colors.cool }}>{withUnit(lowTemp)}</Text>
            <Text style={{ fontSize: 28 * scale, color: colors.bad }}>{withUnit(highTemp)}</Text>
          </View>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  square: { width: '100%', aspectRatio: 1, alignItems: 'center', justifyContent: 'center' },
  title: { fontWeight: '600' },
  reading: { alignItems: 'center', marginBottom: 7 },
  bounds: {
    position: 'absolute',
    left: 5,
    right: 5,
    bottom: 20,
    flexDirection: 'row',
    justifyContent: 'space-between',
  },
});
