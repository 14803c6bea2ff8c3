/** A bar that is filled as far as something has come. It can show that this goes on now. */
import { useEffect, useState } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { nativeDriver } from '../../platform/display/nativeDriver';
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
  ...runningProps
}: ProgressBarProps) {
  const barShape = { height, borderRadius: height / 2 };
  const percent = clamp(progress, 0, 100);
  return (
    <View
      role="progressbar"
      aria-valuenow={Math.round(percent)}
      style={[styles.track, { backgroundColor: barColor }, barShape, containerStyle]}
      testID={running ? 'running-bar' : undefined}
    >
      {running ? (
        <RunningFill {...runningProps} percent={percent} barShape={barShape} />
      ) : (
        <View style={[barShape, { width: `${percent}%`, backgroundColor: fillColor }]} />
      )}
    </View>
  );
}

const defaultColors = ['#FF6B6B', '#4ECDC4', '#45B7D1'];

interface RunningFillProps extends Pick<ProgressBarProps, 'duration' | 'colors' | 'showHighlight'> {
  percent: number;
  barShape: ViewStyle;
}

function RunningFill({
  percent,
  barShape,
  duration = 1000,
  colors = defaultColors,
  showHighlight = true,
}: RunningFillProps) {
  const [fillRatio] = useState(() => new Animated.Value(0));
  const [cycle] = useState(() => new Animated.Value(0));
  useEffect(() => {
    // A width is layout, which only the app's own code can move.
    const animation = Animated.timing(fillRatio, {
      toValue: percent / 100,
      duration,
      easing: Easing.out(Easing.ease),
      useNativeDriver: false,
    });
    animation.start();
    return () => animation.stop();
  }, [fillRatio, percent, duration]);
  useEffect(() => {
    const animation = Animated.loop(
      Animated.timing(cycle, { toValue: 1, duration: 2000, easing: Easing.linear, useNativeDriver: nativeDriver }),
    );
    animation.start();
    return () => animation.stop();
  }, [cycle]);

  const width = fillRatio.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] });
  // One colour alone stays.
  const [firstColor = theme.accent, ...otherColors] = colors;
  const colorStops = [firstColor, ...(otherColors.length ? otherColors : [firstColor])];
  const backgroundColor = cycle.interpolate({
    inputRange: colorStops.map((_, n) => n / (colorStops.length - 1)),
    outputRange: colorStops,
  });
  const translateX = cycle.interpolate({ inputRange: [0, 1], outputRange: [-100, 200] });
  return (
    <Animated.View style={[barShape, styles.clipped, { width }]}>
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
  clipped: { overflow: 'hidden' },
  highlight: { flex: 1, backgroundColor: 'rgba(255,255,255,0.2)', transform: [{ skewX: '-20deg' }] },
});
