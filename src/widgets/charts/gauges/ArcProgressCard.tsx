/** One quantity as three quarters of a ring, filled to its share of a limit, above its name and its value. */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';

import { Text } from '../../Text';
import { colors, font } from '../../theme';

export interface ArcProgressCardProps {
  /** Shown as it is; the ring stops at full. Without one the ring is empty. */
  percent?: string;
  labelText: string;
  /** With its unit. */
  valueText: string;
  color: string;
}

const strokeWidth = 9;
const r = (100 - strokeWidth) / 2;
const around = 2 * Math.PI * r;

/** From the lower left, clockwise. */
const Arc = ({ share, color }: { share: number; color: string }) => (
  <Circle
    {...{ cx: 50, cy: 50, r, strokeWidth }}
    fill="none"
    stroke={color}
    strokeLinecap="round"
    strokeDasharray={[0.75 * around * share, around]}
    transform="rotate(135 50 50)"
  />
);

export const ArcProgressCard = memo(function Gauge({ percent, labelText, valueText, color }: ArcProgressCardProps) {
  const share = Math.min(Number(percent) / 100, 1);
  return (
    <View style={styles.card}>
      <View style={styles.ring}>
        <Svg viewBox="0 0 100 100" width={size} height={size} style={StyleSheet.absoluteFill}>
          <Arc share={1} color={colors.line} />
          {share > 0 ? <Arc share={share} color={color} /> : null}
        </Svg>
        <Text numberOfLines={1} style={[styles.percent, { color }]}>
          {percent ?? '--'}%
        </Text>
      </View>
      <Text style={styles.label}>{labelText}</Text>
      <Text numberOfLines={1} style={[styles.value, { color }]}>
        {valueText}
      </Text>
    </View>
  );
});

const size = 76;

const styles = StyleSheet.create({
  card: { alignItems: 'center' },
  ring: { width: size, height: size, marginBottom: -6, alignItems: 'center', justifyContent: 'center' },
  percent: { fontSize: font.text, fontWeight: '600', fontVariant: ['tabular-nums'] },
  label: { color: colors.quiet, fontSize: font.small },
  value: { marginTop: 2, fontSize: font.title, fontWeight: '700', fontVariant: ['tabular-nums'] },
});
