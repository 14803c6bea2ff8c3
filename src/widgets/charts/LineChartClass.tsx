/** One series as a smooth curve with its extremes and its average, and a probe that shows the sample under the finger. */
import { Fragment, memo, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Line, Rect, Text as SvgText, type TextProps } from 'react-native-svg';

import { t } from '../../shell/i18n';
import { Text } from '../Text';
import { colors, drawingFont, font } from '../theme';
import type { Point } from './curve';
import { FadingCurve } from './FadingCurve';
import { FingerArea } from '../FingerArea';
import {
  baseline,
  chipH,
  chipPad,
  drawingHeight,
  type LineLayout,
  lineLayout,
  type Marker,
  padLeft,
  plotHeight,
  plotTop,
  timeFont,
  touchHeight,
  valueFont,
} from './lineLayout';
import type { Series } from './series';

/** A finger that moves less than this has tapped. */
const tapSlack = 8;
const dashes = [4, 3];

export const LineChartClass = memo(function LineChart({ series, width }: { series: Series; width: number }) {
  const layout = useMemo(() => lineLayout(series, width), [series, width]);
  const [probeIndex, setProbeIndex] = useState(-1);
  const [showTimeLabels, setShowTimeLabels] = useState(false);
  const size = { width, height: drawingHeight };

  if (!layout)
    return (
      <View testID="line-chart" style={[size, styles.empty]}>
        <Text style={styles.nothing}>--</Text>
      </View>
    );

  const setProbeFromTouch = ({ x }: Point) => setProbeIndex(layout.indexAt(x));
  const handleTap = ({ x, y }: Point, began: Point) => {
    if (Math.abs(x - began.x) < tapSlack && layout.isOnMarker(x, y)) setShowTimeLabels(shown => !shown);
  };
  return (
    <View testID="line-chart" style={size}>
      <Plot layout={layout} width={width} withTimes={showTimeLabels} />
      {/* A drawing of its own: a phone paints the whole of one anew at each change. */}
      <Svg {...size} style={StyleSheet.absoluteFill}>
        {probeIndex >= 0 ? <Probe {...layout.probe(probeIndex)} /> : null}
        <Average layout={layout} />
      </Svg>
      <FingerArea
        aria-label={t('历史曲线')}
        style={styles.touch}
        onStart={setProbeFromTouch}
        onMove={setProbeFromTouch}
        onRelease={handleTap}
        onEnd={() => setProbeIndex(-1)}
      />
    </View>
  );
});

const Words = (props: TextProps) => (
  <SvgText fontFamily={drawingFont} fontSize={font.axis} fill={colors.quiet} {...props} />
);

const Plot = memo(function Plot({
  layout,
  width,
  withTimes,
}: {
  layout: LineLayout;
  width: number;
  withTimes: boolean;
}) {
  const { ticks, xLabels, plotRight, curve, area, markers } = layout;
  return (
    <Svg width={width} height={drawingHeight}>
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
        <Words key={anchor} x={x} y={drawingHeight - 5} textAnchor={anchor}>
          {text}
        </Words>
      ))}
      <FadingCurve curve={curve} area={area} width={1.5} opacity={[0.35, 0]} />
      <Extreme marker={markers.max} withTime={withTimes} color={colors.bad} ground={colors.badSoft} />
      <Extreme marker={markers.min} withTime={withTimes} color={colors.cool} ground={colors.coolSoft} />
    </Svg>
  );
});

interface ChipProps {
  label: Pick<Marker, 'timeX' | 'valX' | 'value' | 'valueW'> & { time?: string };
  top: number;
  color: string;
  ground: string;
}

function Chip({ label: { time, timeX, value, valX, valueW }, top, color, ground }: ChipProps) {
  const left = (time === undefined ? valX : timeX) - chipPad;
  const words = { y: top + valueFont + 3, fill: color, fontWeight: 'bold' };
  return (
    <>
      <Rect x={left} y={top} width={valX + valueW + chipPad - left} height={chipH} rx={6} fill={ground} />
      {time ? (
        <Words {...words} x={timeX} fontSize={timeFont - 2}>
          {time}
        </Words>
      ) : null}
      <Words {...words} x={valX + valueW / 2} textAnchor="middle" fontSize={valueFont}>
        {value}
      </Words>
    </>
  );
}

const Extreme = ({
  marker,
  withTime,
  ...look
}: {
  marker: Marker;
  withTime: boolean;
  color: string;
  ground: string;
}) => (
  <>
    <Line x1={marker.x} x2={marker.x} y1={plotTop} y2={baseline} stroke={look.color} strokeDasharray={dashes} />
    <Chip label={withTime ? marker : { ...marker, time: undefined, valX: marker.valXOnly }} top={0} {...look} />
  </>
);

function Probe({ x, ...label }: ReturnType<LineLayout['probe']>) {
  const centre = { cx: x, cy: plotTop + plotHeight / 2 };
  return (
    <>
      <Line x1={x} x2={x} y1={plotTop} y2={baseline} stroke={colors.quiet} />
      <Circle {...centre} r={10} fill={colors.quiet} opacity={0.35} />
      <Circle {...centre} r={6} fill={colors.card} stroke={colors.quiet} strokeWidth={1.5} />
      <Chip label={label} top={plotTop + 0.35 * plotHeight - chipH + 4} color={colors.text} ground={colors.line} />
    </>
  );
}

function Average({ layout: { average, plotRight } }: { layout: LineLayout }) {
  const { y, text, x, top } = average;
  return (
    <>
      <Line x1={padLeft} x2={plotRight} y1={y} y2={y} stroke={colors.text} strokeDasharray={dashes} />
      {/* A phone can't paint the outline of a word below its fill. */}
      {[{ stroke: colors.card, strokeWidth: 4, strokeLinejoin: 'round' as const }, {}].map((outline, n) => (
        // oxlint-disable-next-line react/no-array-index-key -- the two never change places
        <Words key={n} x={x} y={top + 12} fontSize={font.small} fill={colors.text} {...outline}>
          {text}
        </Words>
      ))}
    </>
  );
}

const styles = StyleSheet.create({
  empty: { alignItems: 'center', justifyContent: 'center' },
  nothing: { color: colors.quiet, fontSize: font.small },
  touch: { bottom: drawingHeight - touchHeight },
});
