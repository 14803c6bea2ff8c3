/** The last samples of a supply's voltage and current as two lines, with their legend and a tooltip under the finger. */
import { Fragment, memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Path, Text as SvgText, type TextProps } from 'react-native-svg';

import { DateUtils } from '../../../shell/dates';
import { chinese, t } from '../../../shell/i18n';
import { Picture } from '../../Picture';
import { Text } from '../../Text';
import { colors, drawingFont, font, gutter } from '../../theme';
import { Touch } from '../../Touch';
import type { Point } from '../curve';
import { FingerArea } from '../../FingerArea';
import { getScaleFunctions, type Quantity, type Sample, type Scales, type Trace } from './liveTrace';
import { useColumn } from '../../column';

export interface VoltAmpChartProps {
  /** Grown by `pushData`, which also takes how much it holds. */
  trace: Trace;
  formats: Record<Quantity, (value: number) => string>;
  /** Which lines are drawn; the owner flips them when it is asked to. */
  showVoltage?: boolean;
  showCurrent?: boolean;
  onToggleVoltage?: () => void;
  onToggleCurrent?: () => void;
  /** Without it there is no button for it. */
  daoChuShuJu?: () => void;
  voltageColor?: string;
  currentColor?: string;
  smoothEnable?: boolean;
  /** "V" and "A" above the scales. */
  showUnit?: boolean;
  /** Intervals: there is one more time, upright line, or line across with its values. */
  xTickCount?: number;
  xGridCount?: number;
  yTickCount?: number;
  labelFontSize?: number;
  /** Around the plot, for what stands there. */
  paddingLeft?: number;
  paddingRight?: number;
  paddingTop?: number;
  paddingBottom?: number;
  /** From the plot to its values, and up to the units. */
  yLabelMargin?: number;
  topUnitMargin?: number;
  /** From the plot down to the times, less the second. */
  xLabelOffsetY?: number;
  xLabelBottomPadding?: number;
  legendMarginBottom?: number;
}

const lines = {
  voltage: { legend: '输出电压', name: '电压', unit: 'V', edge: 0, away: -1, anchor: 'end' },
  current: { legend: '输出电流', name: '电流', unit: 'A', edge: 1, away: 1, anchor: 'start' },
} as const;
const quantities = ['voltage', 'current'] as const;

const sharesOf = (count: number) => Array.from({ length: count + 1 }, (_, n) => n / count);
const timeOf = (ms: number) => DateUtils.formatDate(new Date(ms), 'hh:mm:ss');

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
  const [measured, setMeasured] = useState(0);
  const expected = useColumn().width - 2 * gutter;
  const width = measured > 0 ? measured : expected;
  const padding = { left: paddingLeft, right: paddingRight, top: paddingTop, bottom: paddingBottom };
  const scales = getScaleFunctions(trace, width, padding);
  const shown = { voltage: showVoltage, current: showCurrent };
  const toggles = { voltage: onToggleVoltage, current: onToggleCurrent };
  const hues = { voltage: voltageColor, current: currentColor };
  const units = { voltage: paddingLeft / 2 + 10, current: width - paddingRight / 2 - 10 };
  const drawn = quantities.filter(quantity => shown[quantity]);
  const textOf = (sample: Sample, quantity: Quantity) =>
    `${formats[quantity](sample[quantity])} ${lines[quantity].unit}`;
  const latest = trace.dataList.at(-1);
  return (
    <View onLayout={({ nativeEvent }) => setMeasured(nativeEvent.layout.width)} testID="live-chart">
      <View style={[styles.legend, { marginBottom: legendMarginBottom }]}>
        {quantities.map(quantity => {
          const color = hues[quantity];
          return (
            <Touch
              key={quantity}
              role="switch"
              on={shown[quantity]}
              onPress={toggles[quantity]}
              style={styles.entry}
              testID={`legend-${quantity}`}
            >
              <View style={[styles.square, { backgroundColor: color }]} />
              <Text style={styles.name}>{t(lines[quantity].legend)}</Text>
              <Text style={[styles.latest, { color }]}>{latest ? textOf(latest, quantity) : '--'}</Text>
            </Touch>
          );
        })}
        {daoChuShuJu ? (
          <Touch label={t('SC1000335')} onPress={daoChuShuJu} reach={8} style={styles.export}>
            <Picture name="download" size={20} color={colors.accentDeep} />
          </Touch>
        ) : null}
      </View>
      {scales ? (
        <View>
          <Svg width={width} height={scales.height}>
            <Grid
              scales={scales}
              {...{ xTickCount, xGridCount, yTickCount, labelFontSize }}
              drop={xLabelOffsetY - xLabelBottomPadding}
            />
            {drawn.map(quantity => (
              <Fragment key={quantity}>
                {showUnit ? (
                  <Words
                    x={units[quantity]}
                    y={paddingTop - topUnitMargin}
                    fontSize={labelFontSize + 1}
                    textAnchor="middle"
                    fill={hues[quantity]}
                  >
                    {lines[quantity].unit}
                  </Words>
                ) : null}
                <Curve
                  {...{ scales, quantity, yTickCount, labelFontSize, yLabelMargin }}
                  smooth={smoothEnable}
                  color={hues[quantity]}
                  format={formats[quantity]}
                />
              </Fragment>
            ))}
            {latest ? null : (
              <Words x={scales.xAt(0.5)} y={scales.yAt(0.5) + 5} fontSize={font.small} textAnchor="middle">
                {t('暂无数据')}
              </Words>
            )}
          </Svg>
          <Tooltip {...{ scales, drawn, hues, textOf }} />
        </View>
      ) : (
        <View style={styles.loading}>
          <Text style={styles.name}>{t('加载中')}...</Text>
        </View>
      )}
    </View>
  );
}

const Words = memo(function Words(props: TextProps) {
  return <SvgText fontFamily={drawingFont} fill={colors.quiet} {...props} />;
});

interface GridProps extends Record<'xTickCount' | 'xGridCount' | 'yTickCount' | 'labelFontSize', number> {
  scales: Scales;
  /** From the plot down to the times. */
  drop: number;
}

function Grid({
  scales: { known, xAt, yAt, timeAt },
  xTickCount,
  xGridCount,
  yTickCount,
  labelFontSize,
  drop,
}: GridProps) {
  const upright = sharesOf(xGridCount).map(share => `M ${xAt(share)} ${yAt(0)} V ${yAt(1)}`);
  const across = sharesOf(yTickCount).map(share => `M ${xAt(0)} ${yAt(share)} H ${xAt(1)}`);
  return (
    <>
      <Path d={[...upright, ...across].join(' ')} stroke={colors.line} fill="none" />
      {(known ? sharesOf(xTickCount) : []).map(share => (
        <Words key={share} x={xAt(share)} y={yAt(0) + drop} fontSize={labelFontSize} textAnchor="middle">
          {timeOf(timeAt(share))}
        </Words>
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

function Curve({ scales, quantity, smooth, color, format, yTickCount, labelFontSize, yLabelMargin }: CurveProps) {
  const { edge, away, anchor } = lines[quantity];
  const path = scales.buildLinePath(quantity, smooth);
  return (
    <>
      {(scales.known ? sharesOf(yTickCount) : []).map(share => (
        <Words
          key={share}
          x={scales.xAt(edge) + away * yLabelMargin}
          y={scales.yAt(share) + 4}
          fontSize={labelFontSize}
          textAnchor={anchor}
          fill={color}
        >
          {format(scales.valueAt(quantity, share))}
        </Words>
      ))}
      {path ? <Path d={path} stroke={color} strokeWidth={2} fill="none" testID={`line-${quantity}`} /> : null}
    </>
  );
}

interface TooltipProps {
  scales: Scales;
  drawn: Quantity[];
  hues: Record<Quantity, string>;
  textOf: (sample: Sample, quantity: Quantity) => string;
}

function Tooltip({ scales, drawn, hues, textOf }: TooltipProps) {
  const [finger, setFinger] = useState<Point>();
  const probe = finger && scales.probe(finger.x);
  return (
    <>
      <FingerArea
        aria-label={t('实时曲线')}
        onStart={() => undefined}
        onMove={setFinger}
        onEnd={() => setFinger(undefined)}
      />
      {probe ? (
        // Below the chart the next card would lie over it.
        <View style={[styles.tip, { left: probe.left, top: Math.min(finger.y - 10, scales.height - 66) }]} testID="tip">
          <Text style={styles.tipText}>{chinese('时间：') + timeOf(probe.sample.timestamp)}</Text>
          {drawn.map(quantity => (
            <Text key={quantity} style={[styles.tipText, { color: hues[quantity] }]}>
              {`${t(lines[quantity].name)}：${textOf(probe.sample, quantity)}`}
            </Text>
          ))}
        </View>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  legend: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingLeft: 12, paddingRight: 8 },
  entry: { height: 46, flexDirection: 'row', alignItems: 'center', gap: 4 },
  square: { width: 8, height: 8, borderRadius: 2 },
  name: { color: colors.quiet, fontSize: font.small },
  latest: { fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  export: { marginLeft: 'auto', padding: 5, borderRadius: 10, backgroundColor: colors.accentSoft },
  loading: { minHeight: 180, alignItems: 'center', justifyContent: 'center' },
  tip: {
    position: 'absolute',
    minWidth: 110,
    padding: 7,
    borderRadius: 8,
    backgroundColor: colors.card,
    boxShadow: '0 2px 10px rgba(31,35,41,0.25)',
    pointerEvents: 'none',
  },
  tipText: { fontSize: font.small, lineHeight: 17, fontVariant: ['tabular-nums'] },
});
