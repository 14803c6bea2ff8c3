/** One series as a smooth curve with its extremes and its average, and a probe that shows the sample under the finger. */
import { Fragment, memo, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Line, Rect, Text as SvgText, type TextProps } from 'react-native-svg';

import { t } from '../../shell/i18n';
import { useColumn } from '../column';
import { Text } from '../Text';
import { colors, drawingFont, font } from '../theme';
import type { Point } from './curve';
import { FadingCurve } from './FadingCurve';
import { FingerArea } from '../FingerArea';
import { chipHeight, chipPad, type LineLayout, lineLayout, type LineSizes, type Marker, padLeft } from './lineLayout';
import { noSeries, type Series } from './series';

/** A finger that moves less than this has tapped. */
const tapSlack = 8;
const dashes = [4, 3];

export interface LineChartProps extends Partial<LineSizes> {
  series?: Series;
  /** Without one it is as wide as the page. */
  width?: number;
  lineColor?: string;
  backgroundColor?: string;
  /** The largest and the smallest value; a tap on one shows their times. */
  showMarkPoint?: boolean;
  showAverageLine?: boolean;
  showAverageText?: boolean;
  /** What lies below the curve. */
  showArea?: boolean;
  areaTopOpacity?: number;
  /** Without it no finger counts. */
  showProbe?: boolean;
  probeLineColor?: string;
  probeTextColor?: string;
}

export const LineChartClass = memo(function LineChart({
  series = noSeries,
  width: given,
  height = 150,
  markerFontSize = 12,
  averageFontSize = font.small,
  lineColor,
  backgroundColor = colors.card,
  showMarkPoint = true,
  showAverageLine = true,
  showAverageText = true,
  showArea = true,
  areaTopOpacity = 0.35,
  showProbe = true,
  probeLineColor,
  probeTextColor = colors.text,
}: LineChartProps) {
  const column = useColumn();
  const width = given ?? column.width;
  const layout = useMemo(
    () => lineLayout(series, width, { height, markerFontSize, averageFontSize }),
    [series, width, height, markerFontSize, averageFontSize],
  );
  const [probeIndex, setProbeIndex] = useState(-1);
  const [showTimeLabels, setShowTimeLabels] = useState(false);
  const size = { width, height: height + chipHeight(markerFontSize) };

  if (!layout)
    return (
      <View testID="line-chart" style={[size, styles.empty, { backgroundColor }]}>
        <Text style={styles.nothing}>--</Text>
      </View>
    );

  const setProbeFromTouch = ({ x }: Point) => setProbeIndex(layout.indexAt(x));
  const handleTap = ({ x, y }: Point, began: Point) => {
    if (showMarkPoint && Math.abs(x - began.x) < tapSlack && layout.isOnMarker(x, y))
      setShowTimeLabels(shown => !shown);
  };
  return (
    <View testID="line-chart" style={[size, { backgroundColor }]}>
      <Plot
        {...size}
        layout={layout}
        marks={showMarkPoint && (showTimeLabels ? 'timed' : 'plain')}
        color={lineColor}
        areaOpacity={showArea ? areaTopOpacity : 0}
      />
      {/* A drawing of its own: a phone paints the whole of one anew at each change. */}
      <Svg {...size} style={StyleSheet.absoluteFill}>
        {probeIndex >= 0 ? (
          <Probe
            layout={layout}
            at={probeIndex}
            line={probeLineColor}
            color={probeTextColor}
            ground={backgroundColor}
          />
        ) : null}
        {showAverageLine ? <Average layout={layout} withText={showAverageText} ground={backgroundColor} /> : null}
      </Svg>
      {showProbe ? (
        <FingerArea
          aria-label={t('历史曲线')}
          style={{ bottom: size.height - height }}
          onStart={setProbeFromTouch}
          onMove={setProbeFromTouch}
          onRelease={handleTap}
          onEnd={() => setProbeIndex(-1)}
        />
      ) : null}
    </View>
  );
});

const Words = (props: TextProps) => (
  <SvgText fontFamily={drawingFont} fontSize={font.axis} fill={colors.quiet} {...props} />
);

interface PlotProps {
  layout: LineLayout;
  width: number;
  height: number;
  marks: 'plain' | 'timed' | false;
  color?: string;
  areaOpacity: number;
}

const Plot = memo(function Plot({ layout, width, height, marks, color, areaOpacity }: PlotProps) {
  const { ticks, xLabels, plotTop, baseline, plotRight, curve, area, markers } = layout;
  const extreme = { layout, withTime: marks === 'timed' };
  return (
    <Svg width={width} height={height}>
      {ticks.map(({ y, text }) => (
        <Fragment key={y}>
          <Line x1={padLeft} x2={plotRight} y1={y} y2={y} stroke={colors.line} />
          <Words x={padLeft - 4} y={y + 3} textAnchor="end">
            {text}
          </Words>
        </Fragment>
      ))}
      <Line x1={padLeft} x2={padLeft} y1={plotTop} y2={baseline} stroke={colors.faint} strokeWidth={0.5} />
      <Line x1={padLeft} x2={plotRight} y1={baseline} y2={baseline} stroke={colors.faint} strokeWidth={0.5} />
      {xLabels.map(({ x, text, anchor }) => (
        <Words key={anchor} x={x} y={height - 5} textAnchor={anchor}>
          {text}
        </Words>
      ))}
      <FadingCurve
        curve={curve}
        area={areaOpacity ? area : undefined}
        width={1.5}
        color={color}
        opacity={[areaOpacity, 0]}
      />
      {marks ? (
        <>
          <Extreme {...extreme} marker={markers.max} color={colors.bad} ground={colors.badSoft} />
          <Extreme {...extreme} marker={markers.min} color={colors.cool} ground={colors.coolSoft} />
        </>
      ) : null}
    </Svg>
  );
});

interface ChipProps {
  layout: LineLayout;
  label: Pick<Marker, 'timeX' | 'valX' | 'value' | 'valueW'> & { time?: string };
  top: number;
  color: string;
  ground: string;
  /** Lies thinly on the ground. */
  tint?: string;
}

function Chip({ layout, label: { time, timeX, value, valX, valueW }, top, color, ground, tint }: ChipProps) {
  const { markerFontSize, valueFont } = layout;
  const left = (time === undefined ? valX : timeX) - chipPad;
  const box = { x: left, y: top, width: valX + valueW + chipPad - left, height: chipHeight(markerFontSize), rx: 6 };
  const words = { y: top + valueFont + 3, fill: color, fontWeight: 'bold' };
  return (
    <>
      <Rect {...box} fill={ground} />
      {tint ? <Rect {...box} fill={tint} opacity={0.12} /> : null}
      {time ? (
        <Words {...words} x={timeX} fontSize={markerFontSize - 2}>
          {time}
        </Words>
      ) : null}
      <Words {...words} x={valX + valueW / 2} textAnchor="middle" fontSize={valueFont}>
        {value}
      </Words>
    </>
  );
}

interface ExtremeProps extends Pick<ChipProps, 'layout' | 'color' | 'ground'> {
  marker: Marker;
  withTime: boolean;
}

const Extreme = ({ marker, withTime, ...look }: ExtremeProps) => (
  <>
    <Line
      x1={marker.x}
      x2={marker.x}
      y1={look.layout.plotTop}
      y2={look.layout.baseline}
      stroke={look.color}
      strokeDasharray={dashes}
    />
    <Chip label={withTime ? marker : { ...marker, time: undefined, valX: marker.valXOnly }} top={0} {...look} />
  </>
);

interface ProbeProps extends Pick<ChipProps, 'layout' | 'color' | 'ground'> {
  /** Index of the sample. */
  at: number;
  line?: string;
}

function Probe({ layout, at, line, color, ground }: ProbeProps) {
  const { plotTop, plotHeight, baseline, markerFontSize, probe } = layout;
  const stroke = line ?? colors.quiet;
  const { x, ...label } = probe(at);
  const centre = { cx: x, cy: plotTop + plotHeight / 2 };
  return (
    <>
      <Line x1={x} x2={x} y1={plotTop} y2={baseline} stroke={stroke} />
      <Circle {...centre} r={10} fill={stroke} opacity={0.35} />
      <Circle {...centre} r={6} fill={colors.card} stroke={stroke} strokeWidth={1.5} />
      <Chip
        layout={layout}
        label={label}
        top={plotTop + 0.35 * plotHeight - chipHeight(markerFontSize) + 4}
        color={color}
        ground={line ? ground : colors.line}
        tint={line}
      />
    </>
  );
}

interface AverageProps {
  layout: LineLayout;
  withText: boolean;
  ground: string;
}

function Average({ layout, withText, ground }: AverageProps) {
  const { plotRight, averageFontSize: fontSize } = layout;
  const { y, text, x, top } = layout.average;
  // A phone can't paint the outline of a word below its fill.
  const coats = [{ stroke: ground, strokeWidth: 4, strokeLinejoin: 'round' as const }, {}];
  return (
    <>
      <Line x1={padLeft} x2={plotRight} y1={y} y2={y} stroke={colors.text} strokeDasharray={dashes} />
      {withText &&
        coats.map((coat, n) => (
          // oxlint-disable-next-line react/no-array-index-key -- the two never change places
          <Words key={n} x={x} y={top + fontSize - 1} fontSize={fontSize} fill={colors.text} {...coat}>
            {text}
          </Words>
        ))}
    </>
  );
}

const styles = StyleSheet.create({
  empty: { alignItems: 'center', justifyContent: 'center' },
  nothing: { color: colors.quiet, fontSize: font.small },
});
