/** A slider that only a moving finger moves, and that shows its owner's value again as soon as it is let go. */
import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';

import { sideways } from '../../platform/sideways';
import { FingerArea } from '../charts/FingerArea';
import { colors } from '../theme';
import { thumbWidth, valueAt } from './sliderScale';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

export type DragSliderProps = HeldValueProps;

export function DragSlider(props: DragSliderProps) {
  const { scale, share, moveTo, finger } = useHeldValue(props);
  const width = useRef(0);
  const along = `${share * 100}%` as const;
  return (
    <View style={styles.box}>
      <View style={styles.track}>
        <View style={[styles.filled, { width: along }]} />
      </View>
      <View style={styles.way}>
        <View style={[styles.thumb, { left: along }]} />
      </View>
      <FingerArea
        {...finger}
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onMove={({ x }) => moveTo(width.current ? valueAt(x, width.current, scale) : undefined)}
        style={sideways.style}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { height: 44, justifyContent: 'center' },
  track: { height: 6, borderRadius: 3, backgroundColor: colors.line },
  filled: { height: 6, borderRadius: 3, backgroundColor: colors.accent },
  way: { position: 'absolute', left: 0, right: thumbWidth, height: thumbWidth },
  thumb: { width: thumbWidth, height: thumbWidth, borderRadius: thumbWidth / 2, backgroundColor: colors.accent },
});
