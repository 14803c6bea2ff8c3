/** The last samples of a supply's voltage and current as two lines, with their legend and a tooltip under the finger. */
import { memo, useState } from 'react';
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
  trace: Trace;
  /** Which lines are drawn; the owner flips them when `onToggle` asks. */
  shown: Record<Quantity, boolean>;
  formats: Record<Quantity, (value: number) => string>;
  onToggle: (quantity: Quantity) => void;
  daoChuShuJu: () => void;
}

const lines = {
  voltage: { legend: '输出电压', name: '电压', unit: 'V', color: colors.good, edge: 0, gap: -6, anchor: 'end' },
  current: { legend: '输出电流', name: '电流', unit: 'A', color: colors.cool, edge: 1, gap: 6, anchor: 'start' },
} as const;
const quantities = ['voltage', 'current'] as const;

const sharesOf = (count: number) => Array.from({ length: count + 1 }, (_, n) => n / count);
const [xTicks, xGrid, yTicks] = [sharesOf(4), sharesOf(10), sharesOf(3)];
const timeOf = (ms: number) => DateUtils.formatDate(new Date(ms), 'hh:mm:ss');

export function VoltAmpChart({ trace, shown, formats, onToggle, daoChuShuJu }: VoltAmpChartProps) {
  const [measured, setMeasured] = useState(0);
  const expected = useColumn().width - 2 * gutter;
  const width = measured > 0 ? measured : expected;
  const scales = getScaleFunctions(trace, width);
  const drawn = quantities.filter(quantity => shown[quantity]);
  const textOf = (sample: Sample, quantity: Quantity) =>
    `${formats[quantity](sample[quantity])} ${lines[quantity].unit}`;
  const latest = trace.dataList.at(-1);
  return (
    <View onLayout={({ nativeEvent }) => setMeasured(nativeEvent.layout.width)} testID="live-chart">
      <View style={styles.legend}>
        {quantities.map(quantity => {
          const { legend, color } = lines[quantity];
          return (
            <Touch
              key={quantity}
              role="switch"
              on={shown[quantity]}
              onPress={() => onToggle(quantity)}
              style={styles.entry}
              testID={`legend-${quantity}`}
            >
              <View style={[styles.square, { backgroundColor: color }]} />
              <Text style={styles.name}>{t(legend)}</Text>
              <Text style={[styles.latest, { color }]}>{latest ? textOf(latest, quantity) : '--'}</Text>
            </Touch>
          );
        })}
        <Touch label={t('SC1000335')} onPress={daoChuShuJu} reach={8} style={styles.export}>
          <Picture name="download" size={20} color={colors.accentDeep} />
        </Touch>
      </View>
      {scales ? (
        <View>
          <Svg width={width} height={scales.height}>
            <Grid scales={scales} />
            {drawn.map(quantity => (
              <Curve key={quantity} scales={scales} quantity={quantity} format={formats[quantity]} />
            ))}
            {latest ? null : (
              <Words x={scales.xAt(0.5)} y={scales.yAt(0.5) + 5} fontSize={font.small} textAnchor="middle">
                {t('暂无数据')}
              </Words>
            )}
          </Svg>
          <Tooltip scales={scales} drawn={drawn} textOf={textOf} />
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
  return <SvgText fontFamily={drawingFont} fontSize={font.axis} fill={colors.quiet} {...props} />;
});

function Grid({ scales: { known, xAt, yAt, timeAt } }: { scales: Scales }) {
  const upright = xGrid.map(share => `M ${xAt(share)} ${yAt(0)} V ${yAt(1)}`);
  const across = yTicks.map(share => `M ${xAt(0)} ${yAt(share)} H ${xAt(1)}`);
  return (
    <>
      <Path d={[...upright, ...across].join(' ')} stroke={colors.line} fill="none" />
      {(known ? xTicks : []).map(share => (
        <Words key={share} x={xAt(share)} y={yAt(0) + 17} fontSize={font.axis} textAnchor="middle">
          {timeOf(timeAt(share))}
        </Words>
      ))}
    </>
  );
}

function Curve({
  scales,
  quantity,
  format,
}: {
  scales: Scales;
  quantity: Quantity;
  format: (value: number) => string;
}) {
  const { color, edge, gap, anchor } = lines[quantity];
  const path = scales.buildLinePath(quantity);
  return (
    <>
      {(scales.known ? yTicks : []).map(share => (
        <Words key={share} x={scales.xAt(edge) + gap} y={scales.yAt(share) + 4} textAnchor={anchor} fill={color}>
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
  textOf: (sample: Sample, quantity: Quantity) => string;
}

function Tooltip({ scales, drawn, textOf }: TooltipProps) {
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
            <Text key={quantity} style={[styles.tipText, { color: lines[quantity].color }]}>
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
