/**
 * A card with a gauge that shows a value in percent of its limit. Below the gauge are the name of the value and the
 * value itself.
 */
import { memo } from 'react';
import { type DimensionValue, StyleSheet, View } from 'react-native';
import Svg, { Circle } from 'react-native-svg';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { type FormatName, formats } from '../readings/formats';

export interface ArcProgressCardProps {
  /** Shown as it is, also above 100. The ring is full from 100 on, and empty without a percentage. */
  percent?: string | number;
  /** The thickness of the ring, in percent of its diameter. */
  strokeWidth?: number;
  /** Color of the filled part of the ring. Also the default color of the percentage and the value. */
  ringActiveColor?: string;
  ringBgColor?: string;
  percentTextColor?: string;
  labelTextColor?: string;
  valueTextColor?: string;
  percentFontSize?: number;
  labelFontSize?: number;
  valueFontSize?: number;
  labelText?: string;
  valueText?: string | number;
  cardBg?: string;
  /** Width of the ring. A percentage refers to the width of the card. */
  svgContainerWidth?: DimensionValue;
  /** Formats the value. Without a format, the value is shown as it is. */
  format?: FormatName | '';
  unit?: string;
}

interface ArcProps {
  strokeWidth: number;
  filledFraction: number;
  color: string;
}

/**
 * Draws the ring, which is three quarters of a circle, or the filled part of it. Starts at the lower left, and runs
 * clockwise.
 */
function Arc({ strokeWidth, filledFraction, color }: ArcProps) {
  const radiusOfArc = (100 - strokeWidth) / 2;
  const circumference = 2 * Math.PI * radiusOfArc;
  const filledLength = 0.75 * circumference * filledFraction;
  return (
    <Circle
      cx={50}
      cy={50}
      r={radiusOfArc}
      strokeWidth={strokeWidth}
      fill="none"
      stroke={color}
      strokeLinecap="round"
      strokeDasharray={[filledLength, circumference]}
      transform="rotate(135 50 50)"
    />
  );
}

export const ArcProgressCard = memo(function ArcProgressCard({
  percent,
  strokeWidth = 9,
  ringActiveColor = colors.good,
  ringBgColor = colors.line,
  percentTextColor = ringActiveColor,
  labelTextColor = colors.quiet,
  valueTextColor = ringActiveColor,
  percentFontSize = font.text,
  labelFontSize = font.small,
  valueFontSize = font.title,
  labelText = t('输出电压'),
  valueText = '--',
  cardBg,
  svgContainerWidth = 76,
  format,
  unit = '',
}: ArcProgressCardProps) {
  const filledFraction = Math.min(Number(percent) / 100, 1);
  return (
    <View style={[styles.card, cardBg !== undefined && [styles.background, { backgroundColor: cardBg }]]}>
      <View style={[styles.ring, { width: svgContainerWidth }]}>
        <Svg viewBox="0 0 100 100" width="100%" height="100%" style={StyleSheet.absoluteFill}>
          <Arc strokeWidth={strokeWidth} filledFraction={1} color={ringBgColor} />
          {filledFraction > 0 ? (
            <Arc strokeWidth={strokeWidth} filledFraction={filledFraction} color={ringActiveColor} />
          ) : null}
        </Svg>
        <Text numberOfLines={1} style={[styles.percent, { color: percentTextColor, fontSize: percentFontSize }]}>
          {percent ?? '--'}%
        </Text>
      </View>
      <Text style={{ color: labelTextColor, fontSize: labelFontSize }}>{labelText}</Text>
      <Text numberOfLines={1} style={[styles.value, { color: valueTextColor, fontSize: valueFontSize }]}>
        {(format ? formats[format](valueText) : valueText) + unit}
      </Text>
    </View>
  );
});

const styles = StyleSheet.create({
  card: { alignItems: 'center' },
  background: { padding: 12, borderRadius: radius.card },
  ring: { aspectRatio: 1, marginBottom: -6, alignItems: 'center', justifyContent: 'center' },
  percent: { fontWeight: '600', fontVariant: ['tabular-nums'] },
  value: { marginTop: 2, fontWeight: '700', fontVariant: ['tabular-nums'] },
});
