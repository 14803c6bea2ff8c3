/** A slider that stands upright, its maximum at the top, narrow enough for ten in a row. */
import { StyleSheet, View } from 'react-native';

import type { Point } from '../charts/curve';
import { FingerArea } from '../FingerArea';
import { colors } from '../theme';
import { onScale } from './sliderScale';
import { bareThumb } from './Track';
import { type HeldValueProps, useHeldValue } from './useHeldValue';

const thumb = 20;

export interface UprightSliderProps extends HeldValueProps {
  height: number;
  /** Only a white thumb, over a track that its owner draws. */
  bare?: boolean;
}

export function UprightSlider({ height, bare, disabled, ...props }: UprightSliderProps) {
  const { scale, share, start, moveTo, finger } = useHeldValue(props);
  const way = height - thumb;
  const follow = ({ y }: Point) => {
    const { minimumValue, maximumValue } = scale;
    moveTo(onScale(maximumValue - ((y - thumb / 2) / way) * (maximumValue - minimumValue), scale));
  };
  const jump = (to: Point) => {
    start();
    follow(to);
  };
  return (
    <View style={[styles.box, { height }]}>
      {bare ? null : (
        <View style={styles.track}>
          {disabled ? null : <View style={[styles.filled, { height: thumb / 2 + share * way }]} />}
        </View>
      )}
      <View style={[styles.thumb, { bottom: share * way }, bare && bareThumb, disabled && styles.idle]} />
      {disabled ? null : <FingerArea {...finger} grip="firm" onStart={jump} onMove={follow} />}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { alignItems: 'center' },
  track: { flex: 1, width: 6, borderRadius: 3, justifyContent: 'flex-end', backgroundColor: colors.rim },
  filled: { borderRadius: 3, backgroundColor: colors.accent },
  thumb: { position: 'absolute', width: thumb, height: thumb, borderRadius: thumb / 2, backgroundColor: colors.accent },
  idle: { backgroundColor: colors.faint },
});
