/** A value on an arc from cold to hot between two bounds, with a title above it and what the device is doing below. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { arcShare } from '../../../widgets/charts/gauges/arcShare';
import { HeatArc } from '../../../widgets/charts/gauges/HeatArc';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { numberOf } from '../../kit/readings/numberOf';
import { rounded } from '../../kit/readings/decimals';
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
  action: string;
  callBack: () => void;
  /** Below the value. */
  children?: ReactNode;
}

export function TempArcIndicatorK8(props: TempArcProps) {
  const { lowTemp, highTemp, currentTemp, wenDuDanWei, title, titleColor, action, callBack, children } = props;
  const [containerSize, setContainerSize] = useState(0);
  const k = containerSize / 400;
  const value = rounded(currentTemp, 1);
  // Three digits and a sign would touch the ring.
  const large = k * (value && value.length > 5 ? 64 : 80);
  const share = arcShare(numberOf(currentTemp), numberOf(lowTemp), numberOf(highTemp));
  const withUnit = (text: string | undefined) => (text === undefined ? '--' : text + wenDuDanWei);
  return (
    <View
      style={styles.square}
      onLayout={({ nativeEvent }) => setContainerSize(nativeEvent.layout.width || containerSize)}
    >
      {containerSize ? (
        <>
          <HeatArc size={containerSize} share={share} thickness={8} />
          <Text numberOfLines={1} style={[styles.title, { fontSize: 32 * k, color: titleColor }]} testID="fault">
            {title}
          </Text>
          <Touch label={`${withUnit(value)} ${action}`} onPress={callBack} reach={12} style={styles.reading}>
            <SplitReading value={value} unit={wenDuDanWei} large={large} small={30 * k} />
            <Picture name="calibrate" size={16} color={colors.accentDeep} />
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
