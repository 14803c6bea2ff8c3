/** Round buttons that show one color with different brightness. A tap selects the brightness. */
import { useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { t } from '../../shell/i18n';
import { colors } from '../theme';
import { Touch } from '../Touch';
import { type Hsv, hsv2Hex, discBrightness } from './colors';

interface BrightnessDiscsProps {
  /**
   * Only the hue and saturation count here: each disc puts its own brightness in place of `v`.
   */
  color: Hsv;
  count: number;
  /** Whether the parts of the color picker are side by side. The discs then form a column. */
  row?: boolean;
  hitSlop?: number;
  onChoice: (value: number) => void;
}

export function BrightnessDiscs({ color, count, row, hitSlop, onChoice }: BrightnessDiscsProps) {
  // The index runs down from `count - 1` to 0. With a `count` of 10, the discs get 100, 88, 77 and
  // so on down to 0. With 12, the first three are all 100, and with 5, the brightest is only 44.
  const brightestFirst = Array.from({ length: count }, (_, n) => discBrightness(count - 1 - n));
  return (
    <View style={[styles.discs, row && styles.column]}>
      {brightestFirst.map((v, n) => (
        <BrightnessDisc
          // oxlint-disable-next-line react/no-array-index-key -- several discs can have the full brightness
          key={n}
          value={v}
          color={hsv2Hex({ ...color, v })}
          hitSlop={hitSlop}
          onPress={() => onChoice(v)}
        />
      ))}
    </View>
  );
}

/**
 * A disc at rest is drawn at 80 % of its layout size, at most 35.2 of 44 points, so a pulse to
 * full size stays within the touch area. Scaling doesn't move the neighboring discs.
 */
const restScale = 0.8;
const pulseScale = 1;

function BrightnessDisc({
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
  // The initializer runs only for the first render. A new value on each render would cut the view
  // off from a running pulse.
  const [scale] = useState(() => new Animated.Value(restScale));
  const scaleTo = (toValue: number) =>
    Animated.timing(scale, { toValue, duration: 250, useNativeDriver: supportsNativeDriver });
  const playPulseAnimation = () => Animated.sequence([scaleTo(pulseScale), scaleTo(restScale)]).start();
  return (
    <Touch
      label={`${t('WEATHER亮度')} ${value}%`}
      hitSlop={hitSlop}
      onPress={() => {
        playPulseAnimation();
        onPress();
      }}
      style={styles.touchArea}
    >
      <Animated.View style={[styles.disc, { backgroundColor: color, transform: [{ scale }] }]} />
    </Touch>
  );
}

const styles = StyleSheet.create({
  discs: { flexDirection: 'row', justifyContent: 'center' },
  column: { width: 44, flexDirection: 'column' },
  touchArea: { flex: 1, height: 44, maxWidth: 44, alignItems: 'center', justifyContent: 'center' },
  disc: { width: '100%', aspectRatio: 1, borderRadius: 99, boxShadow: `0 0 0 1px ${colors.line}` },
});
