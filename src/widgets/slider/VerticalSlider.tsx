/** A vertical slider with its maximum at the top. Ten of them fit side by side. */
import { StyleSheet, View } from 'react-native';

import type { Point } from '../charts/smoothCurve';
import { TouchArea } from '../TouchArea';
import { colors } from '../theme';
import { snapToStep } from './sliderScale';
import { whiteThumbStyle } from './Track';
import { type SliderValueProps, useSliderValue } from './useSliderValue';

const thumbDiameter = 20;

export interface VerticalSliderProps extends SliderValueProps {
  height: number;
  /** Draws only a white thumb, for a parent that draws its own track. */
  thumbOnly?: boolean;
}

export function VerticalSlider({ height, thumbOnly, disabled, ...props }: VerticalSliderProps) {
  const { scale, fraction, startSliding, moveTo, touchAreaProps } = useSliderValue(props);
  const travel = height - thumbDiameter;
  const followTouch = ({ y }: Point) => {
    const { minimumValue, maximumValue } = scale;
    const fractionFromTop = (y - thumbDiameter / 2) / travel;
    moveTo(snapToStep(maximumValue - fractionFromTop * (maximumValue - minimumValue), scale));
  };
  const startAtTouch = (position: Point) => {
    startSliding();
    followTouch(position);
  };
  return (
    <View style={[styles.box, { height }]}>
      {thumbOnly ? null : (
        <View style={styles.track}>
          {disabled ? null : <View style={[styles.filled, { height: thumbDiameter / 2 + fraction * travel }]} />}
        </View>
      )}
      <View
        style={[
          styles.thumb,
          { bottom: fraction * travel },
          thumbOnly && whiteThumbStyle,
          disabled && styles.disabledThumb,
        ]}
      />
      {disabled ? null : (
        <TouchArea {...touchAreaProps} dragMode="neverScrolls" onStart={startAtTouch} onMove={followTouch} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { alignItems: 'center' },
  track: { flex: 1, width: 6, borderRadius: 3, justifyContent: 'flex-end', backgroundColor: colors.border },
  filled: { borderRadius: 3, backgroundColor: colors.accent },
  thumb: {
    position: 'absolute',
    width: thumbDiameter,
    height: thumbDiameter,
    borderRadius: thumbDiameter / 2,
    backgroundColor: colors.accent,
  },
  disabledThumb: { backgroundColor: colors.faint },
});
