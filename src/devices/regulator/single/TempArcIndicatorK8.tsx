/** Shows a reading on an arc between two limits. */
import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { arcFraction } from '../../../widgets/charts/gauges/arcFraction';
import { HeatArc } from '../../../widgets/charts/gauges/HeatArc';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { parseNumber } from '../../kit/readings/parseNumber';
import { roundDecimal } from '../../kit/readings/decimals';
import { SplitReading } from '../../kit/page/SplitReading';

export interface TempArcProps {
  /** The lower limit. `undefined` is shown as "--". */
  lowTemp: string | undefined;
  /** The upper limit. `undefined` is shown as "--". */
  highTemp: string | undefined;
  /** The reading. `undefined` is shown as "--". */
  currentTemp: string | undefined;
  /** The unit of the reading and of both limits. */
  wenDuDanWei: string;
  /** Shown above the reading. */
  title: string | undefined;
  titleColor: string;
  /** Tells users of a screen reader what a tap on the reading does. */
  actionLabel: string;
  /** Runs when the user taps the reading. */
  callBack: () => void;
  /** Shown below the reading. */
  children?: ReactNode;
}

export function TempArcIndicatorK8(props: TempArcProps) {
  const { lowTemp, highTemp, currentTemp, wenDuDanWei, title, titleColor, actionLabel, callBack, children } = props;
  const [containerSize, setContainerSize] = useState(0);
  const scale = containerSize / 400;
  const value = roundDecimal(currentTemp, 1);
  // In the normal size, a long reading such as "-100.0" would touch the arc.
  const valueSize = scale * (value && value.length > 5 ? 64 : 80);
  const fraction = arcFraction(parseNumber(currentTemp), parseNumber(lowTemp), parseNumber(highTemp));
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
