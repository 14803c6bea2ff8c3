/** A square wave that fills the available width. */
import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { colors } from '../../theme';
import { generateSegments, type Wave } from './squareWave';

export interface WaveBarProps extends Partial<Wave> {
  color?: string;
  /** Shows a horizontal line at the height of the duty cycle: at the top for 100 %. */
  showLine?: boolean;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

export function WaveBar({
  dutyCycle = 50,
  phase = 0,
  periodCount = 3,
  height = 80,
  lineWidth = 2,
  color = colors.accent,
  showLine = true,
  style,
  testID,
}: WaveBarProps) {
  // Stays 0 until `onLayout` reports a width. `generateSegments` returns no lines for 0, so the
  // first render draws an empty container that still has its height, and the level line waits too.
  const [containerWidth, setContainerWidth] = useState(0);
  const wave = { dutyCycle, phase, periodCount, height, lineWidth };
  const { horizontal, vertical } = generateSegments(containerWidth, wave);
  // Lines narrower than 1 point are widened to 1. With the defaults and a width of 300, a period
  // takes 100 points, so the edges are at 50, 100, 150, 200 and 250.
  const bars = [
    ...horizontal.map(({ x, y, w }) => ({ left: x, top: y, width: Math.max(w, 1), height: lineWidth })),
    ...vertical.map(({ x, y, h }) => ({ left: x, top: y, width: lineWidth, height: h })),
  ];
  // An edge and the level that follows it share the same `left`, so the key needs the height as
  // well. A duty cycle of 25 % with a height of 80 puts the level line at 60.
  return (
    <View
      style={[{ height }, style]}
      onLayout={({ nativeEvent: { layout } }) => layout.width > 0 && setContainerWidth(layout.width)}
      testID={testID}
    >
      {bars.map(bar => (
        <View key={`${bar.left} ${bar.height}`} style={{ position: 'absolute', backgroundColor: color, ...bar }} />
      ))}
      {showLine && containerWidth ? (
        <View
          style={[styles.level, { top: Math.round(height * (1 - dutyCycle / 100)), height: Math.max(lineWidth, 1) }]}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  level: {
    position: 'absolute',
    left: 0,
    right: 0,
    backgroundColor: colors.card,
    boxShadow: '0 0 2px rgba(0,0,0,0.3)',
    pointerEvents: 'none',
  },
});
