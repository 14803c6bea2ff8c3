/** One colour from its brightest to black, as discs to choose from. */
import { useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../../platform/display/nativeDriver';
import { t } from '../../shell/i18n';
import { colors } from '../theme';
import { Touch } from '../Touch';
import { type Hsv, hsv2Hex, discBrightness } from './colors';

interface DiscsProps {
  color: Hsv;
  count: number;
  /** Below each other. */
  row?: boolean;
  hitSlop?: number;
  onChoice: (value: number) => void;
}

/**
 * The discs go from the highest index down to index 0, which is black. The steps are 11 percent up
 * to 88, then comes 100, so fewer than ten discs don't reach full brightness: a `count` of 4 gives
 * 33, 22, 11 and 0.
 */
export const Discs = ({ color, count, row, hitSlop, onChoice }: DiscsProps) => (
  <View style={[styles.discs, row && styles.column]}>
    {Array.from({ length: count }, (_, n) => discBrightness(count - 1 - n)).map((v, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- the last of many are all the brightest
      <Disc key={n} value={v} color={hsv2Hex({ ...color, v })} hitSlop={hitSlop} onPress={() => onChoice(v)} />
    ))}
  </View>
);

const [restScale, pulseScale] = [0.8, 1];

function Disc({
  value,
  color,
  hitSlop,
  onPress,
}: {
  value: number;
  color: string;
  hitSlop?: number;
  onPress: () => void;
}) {
  const [scale] = useState(() => new Animated.Value(restScale));
  // The order of the array is the order of play: up to full size, then back to rest, 250 ms each.
  // A tap during a pulse takes over the shared value and continues from the scale it has reached.
  const pulse = () =>
    Animated.sequence(
      [pulseScale, restScale].map(toValue =>
        Animated.timing(scale, { toValue, duration: 250, useNativeDriver: nativeDriver }),
      ),
    ).start();
  return (
    <Touch
      label={`${t('WEATHER亮度')} ${value}%`}
      hitSlop={hitSlop}
      onPress={() => {
        pulse();
        onPress();
      }}
      style={styles.touchArea}
    >
      <Animated.View style={[styles.disc, { backgroundColor: color, transform: [{ scale }] }]} />
    </Touch>
  );
}

/**
 * In a row, the discs share the width equally, up to 44 points each: ten discs in 300 points get
 * 30 each.
 */
const styles = StyleSheet.create({
  discs: { flexDirection: 'row', justifyContent: 'center' },
  column: { width: 44, flexDirection: 'column' },
  touchArea: { flex: 1, height: 44, maxWidth: 44, alignItems: 'center', justifyContent: 'center' },
  disc: { width: '100%', aspectRatio: 1, borderRadius: 99, boxShadow: `0 0 0 1px ${colors.line}` },
});
