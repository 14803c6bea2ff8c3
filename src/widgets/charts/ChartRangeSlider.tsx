/** Two handles that choose a window of whole numbers, over a sparkline of the whole series. Its owner holds the pair. */
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg from 'react-native-svg';

import { clamp } from '../../shell/clamp';
import { t } from '../../shell/i18n';
import { colors } from '../theme';
import { type Point, smoothCurve, visiblePoints } from './curve';
import { FadingCurve } from './FadingCurve';
import { FingerArea } from '../FingerArea';
import { type Handle, handleAt, moved, type RangeScale, ratioOf } from './rangeRules';
import { extremesOf, type Pair } from './series';

const trackHeight = 20;
/** More room for the finger than the eye sees. */
const boxHeight = 44;
/** Half a handle at each end. */
export const sliderMargin = 7;

export interface ChartRangeSliderProps extends Partial<RangeScale> {
  values?: Pair;
  /** The sparkline; without it the track is plain. */
  data?: readonly number[];
  sliderLength?: number;
  lineColor?: string;
  trackColor?: string;
  /** Once for each new pair. */
  onValuesChange?: (values: Pair) => void;
  /** The finger was lifted. A page that scrolls may take it instead: then nothing is said. */
  onValuesChangeFinish?: (values: Pair) => void;
}

const whole: Pair = [0, 1];

export const ChartRangeSlider = memo(function RangeSlider({
  values = whole,
  min = 0,
  max = 1,
  step = 1,
  data,
  sliderLength = 200,
  lineColor,
  trackColor = colors.line,
  onValuesChange,
  onValuesChangeFinish,
}: ChartRangeSliderProps) {
  const scale = { min, max, step };
  const [activeHandle, setActiveHandle] = useState<Handle>();
  // A move may come before the start has been drawn, and the end before the last move.
  const held = useRef<Handle>('left');
  const latest = useRef(values);
  useLayoutEffect(() => {
    latest.current = values;
  });

  const touchRatio = ({ x }: Point) => clamp((x - sliderMargin) / sliderLength, 0, 1);
  const updateValue = (at: Point) => {
    const before = latest.current;
    const pair = moved(held.current, touchRatio(at), before, scale);
    if (pair[0] !== before[0] || pair[1] !== before[1]) onValuesChange?.((latest.current = pair));
  };
  const [left, right] = values.map(value => ratioOf(value, scale) * sliderLength).sort((a, b) => a - b) as [
    number,
    number,
  ];

  return (
    <View style={[styles.box, { width: sliderLength + 2 * sliderMargin }]}>
      <View style={[styles.track, { backgroundColor: trackColor }]}>
        {data ? <Sparkline data={data} length={sliderLength} color={lineColor} /> : null}
        <View style={[styles.outside, { left: 0, width: left }]} />
        <View style={[styles.outside, { left: right, right: 0 }]} />
      </View>
      <Grip x={left} active={activeHandle === 'left'} />
      <Grip x={right} active={activeHandle === 'right'} />
      <FingerArea
        aria-label={t('显示范围')}
        testID="range-slider"
        grip="waits"
        onStart={at => setActiveHandle((held.current = handleAt(touchRatio(at), values, scale)))}
        onMove={updateValue}
        onTap={updateValue}
        onEnd={how => {
          setActiveHandle(undefined);
          if (how === 'lifted') onValuesChangeFinish?.(latest.current);
        }}
      />
    </View>
  );
});

interface SparklineProps {
  data: readonly number[];
  length: number;
  color?: string;
}

const Sparkline = memo(function Sparkline({ data, length, color }: SparklineProps) {
  const values = data.filter(Number.isFinite);
  const extremes = extremesOf(values);
  if (!extremes || values.length < 2) return null;
  const { least, most } = extremes;
  const points = visiblePoints(
    values.length,
    at => (at / (values.length - 1)) * length,
    at => 4 + (1 - (values[at]! - least) / (most - least || 1)) * 12,
  );
  return (
    <Svg width={length} height={trackHeight} testID="sparkline">
      <FadingCurve {...smoothCurve(points, trackHeight)} width={1} color={color} opacity={[0.22, 0.02]} />
    </Svg>
  );
});

function Grip({ x, active }: { x: number; active: boolean }) {
  const [width, height] = active ? [17, 30] : [14, 26];
  return (
    <View style={[styles.grip, { width, height, left: sliderMargin + x - width / 2, top: (boxHeight - height) / 2 }]}>
      <View style={styles.ridge} />
      <View style={styles.ridge} />
      <View style={styles.ridge} />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { height: boxHeight, justifyContent: 'center', paddingHorizontal: sliderMargin },
  track: { height: trackHeight, borderRadius: 4, overflow: 'hidden' },
  outside: { position: 'absolute', top: 0, bottom: 0, backgroundColor: 'rgba(255,255,255,0.55)' },
  grip: {
    position: 'absolute',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 1.5,
    borderRadius: 4,
    borderWidth: 1,
    borderColor: colors.line,
    backgroundColor: colors.card,
    boxShadow: '0 1px 3px rgba(31,35,41,0.25)',
  },
  ridge: { width: 1.5, height: 10, borderRadius: 1, backgroundColor: colors.faint },
});
