/** A slider that only a moving finger moves, and that shows its owner's value again as soon as it is let go. */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { sideways } from '../../platform/sideways';
import { FingerArea } from '../charts/FingerArea';
import { colors } from '../theme';
import { onScale, type Scale, shareOf, thumbWidth, valueAt } from './sliderScale';

export interface DragSliderProps extends Partial<Scale> {
  /** What a screen reader calls it. */
  label: string;
  value: number;
  /** With the value shown before the touch. */
  onSlidingStart?: (value: number) => void;
  /** At every move, also one that changes nothing. */
  onValueChange?: (value: number) => void;
  /** Also after a touch without a move, and when the page takes the finger for scrolling. */
  onSlidingComplete?: (value: number) => void;
  testID?: string;
}

export function DragSlider({ label, value, minimumValue = 0, maximumValue = 1, step = 0, ...owner }: DragSliderProps) {
  const scale = { minimumValue, maximumValue, step };
  const [held, setHeld] = useState<number>();
  /** The same, for a release that comes before the last move has been drawn. */
  const reached = useRef<number>(undefined);
  const width = useRef(0);

  const hold = (now: number | undefined) => setHeld((reached.current = now));
  const start = () => {
    hold(value);
    owner.onSlidingStart?.(value);
  };
  const moveTo = (now: number) => {
    hold(now);
    owner.onValueChange?.(now);
  };
  const end = () => {
    const last = reached.current;
    if (last === undefined) return;
    hold(undefined);
    owner.onSlidingComplete?.(last);
  };
  const stepBy = (steps: number) => {
    start();
    moveTo(onScale(value + steps * Math.max(step, (maximumValue - minimumValue) / 100), scale));
    end();
  };

  const shown = held ?? value;
  const along = `${shareOf(shown, scale) * 100}%` as const;
  return (
    <View style={styles.box}>
      <View style={styles.track}>
        <View style={[styles.filled, { width: along }]} />
      </View>
      <View style={styles.way}>
        <View style={[styles.thumb, { left: along }]} />
      </View>
      <FingerArea
        // oxlint-disable-next-line react/refs -- both are handlers, called later
        {...sideways.props(end, stepBy)}
        role="slider"
        aria-label={label}
        // Phones take only whole numbers for the range and the place in it.
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(shareOf(shown, scale) * 100)}
        aria-valuetext={String(shown)}
        onLayout={({ nativeEvent }) => (width.current = nativeEvent.layout.width)}
        onStart={start}
        onMove={({ x }) => {
          if (reached.current !== undefined) moveTo(width.current ? valueAt(x, width.current, scale) : reached.current);
        }}
        onEnd={end}
        style={sideways.style}
        testID={owner.testID}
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
