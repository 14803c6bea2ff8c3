/** A slider with two handles that selects a range of whole numbers. It can show the whole series as a sparkline. */
import { memo, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Svg from 'react-native-svg';

import { clamp } from '../../shell/clamp';
import { t } from '../../shell/i18n';
import { colors } from '../theme';
import { type Point, createRangeCurves } from './smoothCurve';
import { FadingCurve } from './FadingCurve';
import { TouchArea } from '../TouchArea';
import { type Handle, findNearestHandle, moveHandle, type RangeScale, valueToRatio } from './rangeHandles';
import { findConnectedRanges, findExtremes, type IndexRange, type Series } from './series';

const trackHeight = 20;
/** Higher than the track, so that the handles are easy to touch. */
const boxHeight = 44;
/** The space for half a handle at each end of the track, in points. */
export const sliderMargin = 7;

export interface ChartRangeSliderProps extends Partial<RangeScale> {
  /** The selected range. The parent must update it in `onValuesChange`. */
  values?: IndexRange;
  /** The samples of the sparkline. Without them, the track is empty. */
  data?: Pick<Series, 'values' | 'gaps'>;
  sliderLength?: number;
  lineColor?: string;
  trackColor?: string;
  /** Runs whenever a touch changes the range. */
  onValuesChange?: (values: IndexRange) => void;
  /** Runs with the selected range when the finger is lifted, but not when the page takes over the touch to scroll. */
  onValuesChangeFinish?: (values: IndexRange) => void;
}

const defaultRange: IndexRange = [0, 1];

export const ChartRangeSlider = memo(function RangeSlider({
  values = defaultRange,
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
  // Refs, because the next touch event can arrive before the last state change is rendered.
  const latestHandle = useRef<Handle>('left');
  const latestValues = useRef(values);
  useLayoutEffect(() => {
    latestValues.current = values;
  });

  const touchToRatio = ({ x }: Point) => clamp((x - sliderMargin) / sliderLength, 0, 1);
  const activateNearestHandle = (position: Point) => {
    const handle = findNearestHandle(touchToRatio(position), values, scale);
    latestHandle.current = handle;
    setActiveHandle(handle);
  };
  const moveActiveHandle = (position: Point) => {
    const oldValues = latestValues.current;
    const newValues = moveHandle(latestHandle.current, touchToRatio(position), oldValues, scale);
    const hasChanged = newValues[0] !== oldValues[0] || newValues[1] !== oldValues[1];
    if (!hasChanged || !onValuesChange) return;
    latestValues.current = newValues;
    onValuesChange(newValues);
  };
  const handlePositions = values.map(value => valueToRatio(value, scale) * sliderLength);
  const [left, right] = handlePositions.sort((a, b) => a - b) as [number, number];

  return (
    <View style={[styles.box, { width: sliderLength + 2 * sliderMargin }]}>
      <View style={[styles.track, { backgroundColor: trackColor }]}>
        {data ? <Sparkline {...data} length={sliderLength} color={lineColor} /> : null}
        <View style={[styles.outsideRange, { left: 0, width: left }]} />
        <View style={[styles.outsideRange, { left: right, right: 0 }]} />
      </View>
      <HandleView x={left} active={activeHandle === 'left'} />
      <HandleView x={right} active={activeHandle === 'right'} />
      <TouchArea
        aria-label={t('显示范围')}
        testID="range-slider"
        dragMode="afterSidewaysMove"
        onStart={activateNearestHandle}
        onMove={moveActiveHandle}
        onTap={moveActiveHandle}
        onEnd={reason => {
          setActiveHandle(undefined);
          if (reason === 'lifted') onValuesChangeFinish?.(latestValues.current);
        }}
      />
    </View>
  );
});

interface SparklineProps extends Pick<Series, 'values' | 'gaps'> {
  length: number;
  color?: string;
}

const Sparkline = memo(function Sparkline({ values, gaps, length, color }: SparklineProps) {
  const extremes = findExtremes(values);
  if (!extremes || values.length < 2) return null;
  const { min, max } = extremes;
  const ranges = findConnectedRanges(values.length, gaps, length / values.length);
  const getX = (index: number) => (index / (values.length - 1)) * length;
  const getY = (index: number) => {
    // Not 0, because the next line divides by it.
    const valueRange = max - min || 1;
    const distanceFromMax = 1 - (values[index]! - min) / valueRange;
    return 4 + distanceFromMax * 12;
  };
  const { curve, area } = createRangeCurves(ranges, getX, getY, trackHeight);
  return (
    <Svg width={length} height={trackHeight} testID="sparkline">
      <FadingCurve curve={curve} area={area} width={1} color={color} opacity={[0.22, 0.02]} />
    </Svg>
  );
});

function HandleView({ x, active }: { x: number; active: boolean }) {
  // The handle is larger while the user moves it.
  const width = active ? 17 : 14;
  const height = active ? 30 : 26;
  return (
    <View style={[styles.handle, { width, height, left: sliderMargin + x - width / 2, top: (boxHeight - height) / 2 }]}>
      <View style={styles.ridge} />
      <View style={styles.ridge} />
      <View style={styles.ridge} />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { height: boxHeight, justifyContent: 'center', paddingHorizontal: sliderMargin },
  track: { height: trackHeight, borderRadius: 4, overflow: 'hidden' },
  outsideRange: { position: 'absolute', top: 0, bottom: 0, backgroundColor: 'rgba(255,255,255,0.55)' },
  handle: {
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
