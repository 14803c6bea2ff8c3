/** A live chart of a supply's voltage and current, with a legend. A touch shows the values of the nearest sample. */
import { Fragment, memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Text as SvgText, type TextProps } from 'react-native-svg';

import { DateUtils } from '../../../shell/dates';
import { keepChinese, t } from '../../../shell/i18n';
import { Icon } from '../../Icon';
import { Text } from '../../Text';
import { colors, svgFontFamily, font, gutter } from '../../theme';
import { Touch } from '../../Touch';
import type { Point } from '../smoothCurve';
import { TouchArea } from '../../TouchArea';
import { getScaleFunctions, type Quantity, type Sample, type Scales, type Trace } from './liveTrace';
import { usePageSize } from '../../usePageSize';

export interface VoltAmpChartProps {
  /** The samples. Add new ones with `pushData`. */
  trace: Trace;
  formats: Record<Quantity, (value: number) => string>;
  /**
   * Whether the voltage is drawn. A tap on the legend runs `onToggleVoltage`, in which the parent must change this
   * prop.
   */
  showVoltage?: boolean;
  showCurrent?: boolean;
  onToggleVoltage?: () => void;
  onToggleCurrent?: () => void;
  /** Exports the samples ("dao chu shu ju" means export data). Without it, there is no export button. */
  daoChuShuJu?: () => void;
  voltageColor?: string;
  currentColor?: string;
  smoothEnable?: boolean;
  /** Shows "V" and "A" above the value axes. */
  showUnit?: boolean;
  /** The number of intervals between the time labels, so there is one more label. */
  xTickCount?: number;
  /** The number of intervals between the vertical lines. */
  xGridCount?: number;
  /** The number of intervals between the horizontal lines. Each line has a label at both ends. */
  yTickCount?: number;
  labelFontSize?: number;
  /** The space around the plot, for the labels. */
  paddingLeft?: number;
  paddingRight?: number;
  paddingTop?: number;
  paddingBottom?: number;
  /** The distance between the plot and the labels of the value axes. */
  yLabelMargin?: number;
  /** The distance between the plot and the units above it. */
  topUnitMargin?: number;
  /** The time labels are `xLabelOffsetY - xLabelBottomPadding` below the plot. */
  xLabelOffsetY?: number;
  xLabelBottomPadding?: number;
  legendMarginBottom?: number;
}

/** For each line: its texts, and on which side of the plot its value axis is. */
const lineStyles = {
  voltage: { legend: '输出电压', name: '电压', unit: 'V', axisPosition: 0, labelDirection: -1, anchor: 'end' },
  current: { legend: '输出电流', name: '电流', unit: 'A', axisPosition: 1, labelDirection: 1, anchor: 'start' },
} as const;
const quantities = ['voltage', 'current'] as const;

/** Returns the positions of the lines that divide the plot into `count` intervals, from 0 to 1. */
const gridFractions = (count: number) => Array.from({ length: count + 1 }, (_, n) => n / count);
const formatTime = (ms: number) => DateUtils.formatDate(new Date(ms), 'hh:mm:ss');

export function VoltAmpChart({
  trace,
  formats,
  showVoltage = true,
  showCurrent = true,
  onToggleVoltage,
  onToggleCurrent,
  daoChuShuJu,
  voltageColor = colors.good,
  currentColor = colors.cool,
  smoothEnable = true,
  showUnit = false,
  xTickCount = 4,
  xGridCount = 10,
  yTickCount = 3,
  labelFontSize = font.axis,
  paddingLeft = 46,
  paddingRight = 44,
  paddingTop = showUnit ? 26 : 10,
  paddingBottom = 24,
  yLabelMargin = 6,
  topUnitMargin = 12,
  xLabelOffsetY = 20,
  xLabelBottomPadding = 3,
  legendMarginBottom = 0,
}: VoltAmpChartProps) {
  const [measuredWidth, setMeasuredWidth] = useState(0);
  const expectedWidth = usePageSize().width - 2 * gutter;
  const width = measuredWidth > 0 ? measuredWidth : expectedWidth;
  const padding = { left: paddingLeft, right: paddingRight, top: paddingTop, bottom: paddingBottom };
  const scales = getScaleFunctions(trace, width, padding);
  const isShown = { voltage: showVoltage, current: showCurrent };
  const toggles = { voltage: onToggleVoltage, current: onToggleCurrent };
  const lineColors = { voltage: voltageColor, current: currentColor };
  const unitPositions = { voltage: paddingLeft / 2 + 10, current: width - paddingRight / 2 - 10 };
  const visibleQuantities = quantities.filter(quantity => isShown[quantity]);
  const formatReading = (sample: Sample, quantity: Quantity) =>
    `${formats[quantity](sample[quantity])} ${lineStyles[quantity].unit}`;
  const latest = trace.dataList.at(-1);
  return (
    <View onLayout={({ nativeEvent }) => setMeasuredWidth(nativeEvent.layout.width)} testID="live-chart">
      <View style={[styles.legend, { marginBottom: legendMarginBottom }]}>
        {quantities.map(quantity => {
          const color = lineColors[quantity];
          return (
            <Touch
              key={quantity}
              role="switch"
              on={isShown[quantity]}
              onPress={toggles[quantity]}
              style={styles.legendEntry}
              testID={`legend-${quantity}`}
            >
              <View style={[styles.colorSquare, { backgroundColor: color }]} />
              <Text style={styles.name}>{t(lineStyles[quantity].legend)}</Text>
              <Text style={[styles.latest, { color }]}>{latest ? formatReading(latest, quantity) : '--'}</Text>
            </Touch>
          );
        })}
        {daoChuShuJu ? (
          <Touch label={t('SC1000335')} onPress={daoChuShuJu} hitSlop={8} style={styles.export}>
            <Icon name="download" size={20} color={colors.accentDeep} />
          </Touch>
        ) : null}
      </View>
      {scales ? (
        <View>
          <Svg width={width} height={scales.height}>
            <Grid
              scales={scales}
              {...{ xTickCount, xGridCount, yTickCount, labelFontSize }}
              labelOffset={xLabelOffsetY - xLabelBottomPadding}
            />
            {visibleQuantities.map(quantity => (
              <Fragment key={quantity}>
                {showUnit ? (
                  <ChartText
                    x={unitPositions[quantity]}
                    y={paddingTop - topUnitMargin}
                    fontSize={labelFontSize + 1}
                    textAnchor="middle"
                    fill={lineColors[quantity]}
                  >
                    {lineStyles[quantity].unit}
                  </ChartText>
                ) : null}
                <Curve
                  {...{ scales, quantity, yTickCount, labelFontSize, yLabelMargin }}
                  smooth={smoothEnable}
                  color={lineColors[quantity]}
                  format={formats[quantity]}
                />
              </Fragment>
            ))}
            {latest ? null : (
              <ChartText x={scales.xAt(0.5)} y={scales.yAt(0.5) + 5} fontSize={font.small} textAnchor="middle">
                {t('暂无数据')}
              </ChartText>
            )}
          </Svg>
          <Tooltip {...{ scales, visibleQuantities, lineColors, formatReading }} />
        </View>
      ) : (
        <View style={styles.loading}>
          <Text style={styles.name}>{t('加载中')}...</Text>
        </View>
      )}
    </View>
  );
}

const ChartText = memo(function ChartText(props: TextProps) {
  return <SvgText fontFamily={svgFontFamily} fill={colors.quiet} {...props} />;
});

interface GridProps extends Record<'xTickCount' | 'xGridCount' | 'yTickCount' | 'labelFontSize', number> {
  scales: Scales;
  /** The distance between the plot and the time labels below it. */
  labelOffset: number;
}

/** The lines behind the curves, with the time labels below. */
function Grid({
  scales: { hasValues, xAt, yAt, timeAt },
  xTickCount,
  xGridCount,
  yTickCount,
  labelFontSize,
  labelOffset,
}: GridProps) {
  const verticalLines = gridFractions(xGridCount).map(fraction => `M ${xAt(fraction)} ${yAt(0)} V ${yAt(1)}`);
  const horizontalLines = gridFractions(yTickCount).map(fraction => `M ${xAt(0)} ${yAt(fraction)} H ${xAt(1)}`);
  return (
    <>
      <Path d={[...verticalLines, ...horizontalLines].join(' ')} stroke={colors.line} fill="none" />
      {(hasValues ? gridFractions(xTickCount) : []).map(fraction => (
        <ChartText
          key={fraction}
          x={xAt(fraction)}
          y={yAt(0) + labelOffset}
          fontSize={labelFontSize}
          textAnchor="middle"
        >
          {formatTime(timeAt(fraction))}
        </ChartText>
      ))}
    </>
  );
}

interface CurveProps extends Record<'yTickCount' | 'labelFontSize' | 'yLabelMargin', number> {
  scales: Scales;
  quantity: Quantity;
  smooth: boolean;
  color: string;
  format: (value: number) => string;
}

/** The line of one quantity, with the labels of its value axis. */
function Curve({ scales, quantity, smooth, color, format, yTickCount, labelFontSize, yLabelMargin }: CurveProps) {
  const { axisPosition, labelDirection, anchor } = lineStyles[quantity];
  const path = scales.buildLinePath(quantity, smooth);
  return (
    <>
      {(scales.hasValues ? gridFractions(yTickCount) : []).map(fraction => (
        <ChartText
          key={fraction}
          x={scales.xAt(axisPosition) + labelDirection * yLabelMargin}
          y={scales.yAt(fraction) + 4}
          fontSize={labelFontSize}
          textAnchor={anchor}
          fill={color}
        >
          {format(scales.valueAt(quantity, fraction))}
        </ChartText>
      ))}
      {path ? <Path d={path} stroke={color} strokeWidth={2} fill="none" testID={`line-${quantity}`} /> : null}
    </>
  );
}

interface TooltipProps {
  scales: Scales;
  visibleQuantities: Quantity[];
  lineColors: Record<Quantity, string>;
  formatReading: (sample: Sample, quantity: Quantity) => string;
}

/** Handles touches on the plot, and shows the values of the sample under the finger. */
function Tooltip({ scales, visibleQuantities, lineColors, formatReading }: TooltipProps) {
  const [touchPosition, setTouchPosition] = useState<Point>();
  const nearest = touchPosition && scales.findNearestSample(touchPosition.x);
  return (
    <>
      <TouchArea aria-label={t('实时曲线')} onMove={setTouchPosition} onEnd={() => setTouchPosition(undefined)} />
      {nearest ? (
        // Keep the tooltip inside the chart: below it, the next card would cover the tooltip.
        <View
          style={[
            styles.tooltip,
            { left: nearest.tooltipLeft, top: Math.min(touchPosition.y - 10, scales.height - 66) },
          ]}
          testID="tip"
        >
          <Text style={styles.tooltipText}>{keepChinese('时间：') + formatTime(nearest.sample.timestamp)}</Text>
          {visibleQuantities.map(quantity => (
            <Text key={quantity} style={[styles.tooltipText, { color: lineColors[quantity] }]}>
              {`${t(lineStyles[quantity].name)}：${formatReading(nearest.sample, quantity)}`}
            </Text>
          ))}
        </View>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  legend: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingLeft: 12, paddingRight: 8 },
  legendEntry: { height: 46, flexDirection: 'row', alignItems: 'center', gap: 4 },
  colorSquare: { width: 8, height: 8, borderRadius: 2 },
  name: { color: colors.quiet, fontSize: font.small },
  latest: { fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  export: { marginLeft: 'auto', padding: 5, borderRadius: 10, backgroundColor: colors.accentSoft },
  loading: { minHeight: 180, alignItems: 'center', justifyContent: 'center' },
  tooltip: {
    position: 'absolute',
    minWidth: 110,
    padding: 7,
    borderRadius: 8,
    backgroundColor: colors.card,
    boxShadow: '0 2px 10px rgba(31,35,41,0.25)',
    pointerEvents: 'none',
  },
  tooltipText: { fontSize: font.small, lineHeight: 17, fontVariant: ['tabular-nums'] },
});
