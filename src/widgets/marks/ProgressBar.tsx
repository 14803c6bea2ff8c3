/** A bar that is filled as far as something has come. It can show that this goes on now. */
import { useEffect, useState } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { clamp } from '../../shell/clamp';
import { colors as theme } from '../theme';

export interface ProgressBarProps {
  /** In percent. */
  progress?: number;
  height?: number;
  /** Of the track. */
  barColor?: string;
  /** While nothing runs. */
  fillColor?: string;
  /** The fill grows, its colour wanders, and a gleam passes over it. */
  running?: boolean;
  /** Of its growing, in ms. */
  duration?: number;
  /** Which it wanders through. */
  colors?: readonly string[];
  /** The gleam. */
  showHighlight?: boolean;
  containerStyle?: StyleProp<ViewStyle>;
}

export function ProgressBar({
  progress = 0,
  height = 6,
  barColor = theme.line,
  fillColor = theme.accent,
  running,
  containerStyle,
  ...motion
}: ProgressBarProps) {
  const shape = { height, borderRadius: height / 2 };
  const percent = clamp(progress, 0, 100);
  return (
    <View
      role="progressbar"
      aria-valuenow={Math.round(percent)}
      style={[styles.track, { backgroundColor: barColor }, shape, containerStyle]}
      testID={running ? 'running-bar' : undefined}
    >
      {running ? (
        <RunningFill {...motion} percent={percent} shape={shape} />
      ) : (
        <View style={[shape, { width: `${percent}%`, backgroundColor: fillColor }]} />
      )}
    </View>
  );
}

const passing = ['#FF6B6B', '#4ECDC4', '#45B7D1'];

interface RunningFillProps extends Pick<ProgressBarProps, 'duration' | 'colors' | 'showHighlight'> {
  percent: number;
  shape: ViewStyle;
}

function RunningFill({ percent, shape, duration = 1000, colors = passing, showHighlight = true }: RunningFillProps) {
  const [fill] = useState(() => new Animated.Value(0));
  const [cycle] = useState(() => new Animated.Value(0));
  useEffect(() => {
    // A width is layout, which only the app's own code can move.
    const growing = Animated.timing(fill, {
      toValue: percent / 100,
      duration,
      easing: Easing.out(Easing.ease),
      useNativeDriver: false,
    });
    growing.start();
    return () => growing.stop();
  }, [fill, percent, duration]);
  useEffect(() => {
    const loop = Animated.loop(
      Animated.timing(cycle, { toValue: 1, duration: 2000, easing: Easing.linear, useNativeDriver: nativeDriver }),
    );
    loop.start();
    return () => loop.stop();
  }, [cycle]);

  const width = fill.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] });
  // One colour alone stays.
  const [first = theme.accent, ...others] = colors;
  const all = [first, ...(others.length ? others : [first])];
  const backgroundColor = cycle.interpolate({
    inputRange: all.map((_, n) => n / (all.length - 1)),
    outputRange: all,
  });
  const translateX = cycle.interpolate({ inputRange: [0, 1], outputRange: [-100, 200] });
  return (
    <Animated.View style={[shape, styles.cut, { width }]}>
      <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor }]} />
      {showHighlight ? (
        <Animated.View style={[StyleSheet.absoluteFill, { transform: [{ translateX }] }]}>
          <View style={styles.highlight} />
        </Animated.View>
      ) : null}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  track: { width: '100%', overflow: 'hidden' },
  cut: { overflow: 'hidden' },
  highlight: { flex: 1, backgroundColor: 'rgba(255,255,255,0.2)', transform: [{ skewX: '-20deg' }] },
});
