/** A smooth line chart of one series, with its extremes and its average. A touch shows the sample under the finger. */
import { Fragment, memo, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Line, Rect, Text as SvgText, type TextProps } from 'react-native-svg';

import { t } from '../../shell/i18n';
import { usePageSize } from '../usePageSize';
import { Text } from '../Text';
import { colors, svgFontFamily, font } from '../theme';
import type { Point } from './smoothCurve';
import { FadingCurve } from './FadingCurve';
import { TouchArea } from '../TouchArea';
import {
  getChipHeight,
  chipPad,
  type LineLayout,
  layoutLineChart,
  type LineSizes,
  type Marker,
  padLeft,
} from './lineLayout';
import { emptySeries, type Series } from './series';

/** The horizontal distance from which a movement is no longer a tap, in points. */
const tapTolerance = 8;
const dashPattern = [4, 3];

export interface LineChartProps extends Partial<LineSizes> {
  series?: Series;
  /** Without it, the chart is as wide as the page. */
  width?: number;
  lineColor?: string;
  backgroundColor?: string;
  /** Marks the largest and the smallest value. A tap on one of the two values shows or hides their times. */
  showMarkPoint?: boolean;
  showAverageLine?: boolean;
  showAverageText?: boolean;
  /** Fills the area below the curve. */
  showArea?: boolean;
  areaTopOpacity?: number;
  /** Shows the sample under the finger. If this is false, the chart ignores all touches, also those on a marker. */
  showProbe?: boolean;
  probeLineColor?: string;
  probeTextColor?: string;
}

export const LineChartClass = memo(function LineChart({
  series = emptySeries,
  width: widthProp,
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
  const pageSize = usePageSize();
  const width = widthProp ?? pageSize.width;
  const layout = useMemo(
    () => layoutLineChart(series, width, { height, markerFontSize, averageFontSize }),
    [series, width, height, markerFontSize, averageFontSize],
  );
  const [probeIndex, setProbeIndex] = useState(-1);
  const [showTimeLabels, setShowTimeLabels] = useState(false);
  const size = { width, height: height + getChipHeight(markerFontSize) };

  if (!layout)
    return (
      <View testID="line-chart" style={[size, styles.empty, { backgroundColor }]}>
        <Text style={styles.noValue}>--</Text>
      </View>
    );

  const setProbeFromTouch = ({ x }: Point) => setProbeIndex(layout.findSampleIndex(x));
  const handleRelease = ({ x, y }: Point, startPosition: Point) => {
    const isTap = Math.abs(x - startPosition.x) < tapTolerance;
    if (showMarkPoint && isTap && layout.isOnMarker(x, y)) setShowTimeLabels(shown => !shown);
  };
  return (
    <View testID="line-chart" style={[size, { backgroundColor }]}>
      <Plot
        {...size}
        layout={layout}
        showMarkers={showMarkPoint}
        showMarkerTimes={showTimeLabels}
        color={lineColor}
        areaOpacity={showArea ? areaTopOpacity : 0}
      />
      {/* The probe has its own SVG, because a phone redraws a whole SVG when any part of it changes. */}
      <Svg {...size} style={StyleSheet.absoluteFill}>
        {probeIndex >= 0 ? (
          <Probe
            layout={layout}
            sampleIndex={probeIndex}
            lineColor={probeLineColor}
            color={probeTextColor}
            background={backgroundColor}
          />
        ) : null}
        {showAverageLine ? <Average layout={layout} showText={showAverageText} background={backgroundColor} /> : null}
      </Svg>
      {showProbe ? (
        <TouchArea
          aria-label={t('历史曲线')}
          style={{ bottom: size.height - height }}
          onStart={setProbeFromTouch}
          onMove={setProbeFromTouch}
          onRelease={handleRelease}
          onEnd={() => setProbeIndex(-1)}
        />
      ) : null}
    </View>
  );
});

const ChartText = (props: TextProps) => (
  <SvgText fontFamily={svgFontFamily} fontSize={font.axis} fill={colors.quiet} {...props} />
);

interface PlotProps {
  layout: LineLayout;
  width: number;
  height: number;
  showMarkers: boolean;
  showMarkerTimes: boolean;
  color?: string;
  areaOpacity: number;
}

const Plot = memo(function Plot(props: PlotProps) {
  const { layout, width, height, showMarkers, showMarkerTimes, color, areaOpacity } = props;
  const { ticks, xLabels, plotTop, baseline, plotRight, curve, area, markers } = layout;
  const markerProps = { layout, showTime: showMarkerTimes };
  return (
    <Svg width={width} height={height}>
      {ticks.map(({ y, text }) => (
        <Fragment key={y}>
          <Line x1={padLeft} x2={plotRight} y1={y} y2={y} stroke={colors.line} />
          <ChartText x={padLeft - 4} y={y + 3} textAnchor="end">
            {text}
          </ChartText>
        </Fragment>
      ))}
      <Line x1={padLeft} x2={padLeft} y1={plotTop} y2={baseline} stroke={colors.faint} strokeWidth={0.5} />
      <Line x1={padLeft} x2={plotRight} y1={baseline} y2={baseline} stroke={colors.faint} strokeWidth={0.5} />
      {xLabels.map(({ x, text, anchor }) => (
        <ChartText key={anchor} x={x} y={height - 5} textAnchor={anchor}>
          {text}
        </ChartText>
      ))}
      <FadingCurve
        curve={curve}
        area={areaOpacity ? area : undefined}
        width={1.5}
        color={color}
        opacity={[areaOpacity, 0]}
      />
      {showMarkers ? (
        <>
          <ExtremeMarker {...markerProps} marker={markers.max} color={colors.bad} background={colors.badSoft} />
          <ExtremeMarker {...markerProps} marker={markers.min} color={colors.cool} background={colors.coolSoft} />
        </>
      ) : null}
    </Svg>
  );
});

interface ChipProps {
  layout: LineLayout;
  label: Pick<Marker, 'timeX' | 'valX' | 'value' | 'valueWidth'> & { time?: string };
  top: number;
  color: string;
  background: string;
  /** A color that is drawn faintly over the background. */
  tint?: string;
}

/** A small box with the value of a sample, and sometimes its time. */
function Chip({ layout, label: { time, timeX, value, valX, valueWidth }, top, color, background, tint }: ChipProps) {
  const { markerFontSize, valueFontSize } = layout;
  const left = (time === undefined ? valX : timeX) - chipPad;
  const box = {
    x: left,
    y: top,
    width: valX + valueWidth + chipPad - left,
    height: getChipHeight(markerFontSize),
    rx: 6,
  };
  const textProps = { y: top + valueFontSize + 3, fill: color, fontWeight: 'bold' };
  return (
    <>
      <Rect {...box} fill={background} />
      {tint ? <Rect {...box} fill={tint} opacity={0.12} /> : null}
      {time ? (
        <ChartText {...textProps} x={timeX} fontSize={markerFontSize - 2}>
          {time}
        </ChartText>
      ) : null}
      <ChartText {...textProps} x={valX + valueWidth / 2} textAnchor="middle" fontSize={valueFontSize}>
        {value}
      </ChartText>
    </>
  );
}

interface ExtremeProps extends Pick<ChipProps, 'layout' | 'color' | 'background'> {
  marker: Marker;
  showTime: boolean;
}

/** Marks the largest or the smallest value with a vertical line, and a chip above the plot. */
function ExtremeMarker({ marker, showTime, layout, color, background }: ExtremeProps) {
  const labelWithoutTime = { ...marker, time: undefined, valX: marker.valXOnly };
  return (
    <>
      <Line
        x1={marker.x}
        x2={marker.x}
        y1={layout.plotTop}
        y2={layout.baseline}
        stroke={color}
        strokeDasharray={dashPattern}
      />
      <Chip
        layout={layout}
        label={showTime ? marker : labelWithoutTime}
        top={0}
        color={color}
        background={background}
      />
    </>
  );
}

interface ProbeProps extends Pick<ChipProps, 'layout' | 'color' | 'background'> {
  sampleIndex: number;
  lineColor?: string;
}

/** The sample under the finger: a vertical line with the time and the value of the sample. */
function Probe({ layout, sampleIndex, lineColor, color, background }: ProbeProps) {
  const { plotTop, plotHeight, baseline, markerFontSize, layoutProbeLabel } = layout;
  const stroke = lineColor ?? colors.quiet;
  const { x, ...label } = layoutProbeLabel(sampleIndex);
  const center = { cx: x, cy: plotTop + plotHeight / 2 };
  return (
    <>
      <Line x1={x} x2={x} y1={plotTop} y2={baseline} stroke={stroke} />
      <Circle {...center} r={10} fill={stroke} opacity={0.35} />
      <Circle {...center} r={6} fill={colors.card} stroke={stroke} strokeWidth={1.5} />
      <Chip
        layout={layout}
        label={label}
        top={plotTop + 0.35 * plotHeight - getChipHeight(markerFontSize) + 4}
        color={color}
        background={lineColor ? background : colors.line}
        tint={lineColor}
      />
    </>
  );
}

interface AverageProps {
  layout: LineLayout;
  showText: boolean;
  background: string;
}

/** The horizontal line at the average, with its value. */
function Average({ layout, showText, background }: AverageProps) {
  const { plotRight, averageFontSize: fontSize } = layout;
  const { y, text, x, top } = layout.average;
  // Phones always draw a text's outline over its fill. So draw the outline first, and then the filled text.
  const textLayers = [{ stroke: background, strokeWidth: 4, strokeLinejoin: 'round' as const }, {}];
  return (
    <>
      <Line x1={padLeft} x2={plotRight} y1={y} y2={y} stroke={colors.text} strokeDasharray={dashPattern} />
      {showText &&
        textLayers.map((layerProps, n) => (
          // oxlint-disable-next-line react/no-array-index-key -- the order of the two layers never changes
          <ChartText key={n} x={x} y={top + fontSize - 1} fontSize={fontSize} fill={colors.text} {...layerProps}>
            {text}
          </ChartText>
        ))}
    </>
  );
}

const styles = StyleSheet.create({
  empty: { alignItems: 'center', justifyContent: 'center' },
  noValue: { color: colors.quiet, fontSize: font.small },
});
