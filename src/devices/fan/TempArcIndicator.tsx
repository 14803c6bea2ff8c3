/** Shows a temperature on an arc from cold to hot. It is square and fills the width of its parent. */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { arcFraction } from '../../widgets/charts/gauges/arcFraction';
import { HeatArc } from '../../widgets/charts/gauges/HeatArc';
import { Text } from '../../widgets/Text';
import { colors } from '../../widgets/theme';
import { SplitReading } from '../kit/page/SplitReading';
import { roundDecimal } from '../kit/readings/decimals';

export interface TempArcIndicatorProps {
  lowTemp: number;
  highTemp: number;
  currentTemp: number;
  title: string;
  titleColor: string;
}

export function TempArcIndicator({ lowTemp, highTemp, currentTemp, title, titleColor }: TempArcIndicatorProps) {
  const [size, setSize] = useState(0);
  // The sizes of the texts are for an arc with a width of 400.
  const scaledFont = (designSize: number) => ({ fontSize: (designSize * size) / 400 });
  // The digits only shrink if the arc is too small for them.
  const digitSize = 40 * Math.min(1, size / 210);
  const renderLimit = (label: string, temp: number, color: string) => (
    <View style={styles.middle}>
      <Text style={[scaledFont(30), styles.bold, { color }]}>{label}</Text>
      <Text style={[scaledFont(28), { color }]}>{`${temp}°C`}</Text>
    </View>
  );
  return (
    <View style={[styles.square, styles.middle]} onLayout={({ nativeEvent }) => setSize(nativeEvent.layout.width)}>
      {size ? (
        <>
          <HeatArc size={size} fraction={arcFraction(currentTemp, lowTemp, highTemp)} thickness={12} />
          <Text style={[scaledFont(36), styles.bold, { color: titleColor }]}>{title}</Text>
          <SplitReading
            value={roundDecimal(currentTemp, 1)}
            unit="℃"
            largeFontSize={digitSize}
            smallFontSize={digitSize * 0.4}
            testID="temperature"
          />
          <View style={styles.ends}>
            {renderLimit('Low', lowTemp, colors.cool)}
            {renderLimit('High', highTemp, colors.bad)}
          </View>
        </>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  square: { width: '100%', aspectRatio: 1 },
  middle: { alignItems: 'center', justifyContent: 'center' },
  bold: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  ends: { position: 'absolute', left: 4, right: 4, bottom: 8, flexDirection: 'row', justifyContent: 'space-between' },
});
