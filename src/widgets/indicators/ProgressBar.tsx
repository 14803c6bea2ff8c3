/** A progress bar, which can be animated while something is running. */
import { useEffect, useState } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { clamp } from '../../shell/clamp';
import { colors as theme } from '../theme';

export interface ProgressBarProps {
  /** The width of the filled part, in percent. */
  progress?: number;
  height?: number;
  /** The color of the track. */
  barColor?: string;
  /** The color of the filled part if `running` is not set. */
  fillColor?: string;
  /** Animates the filled part: its width and color change gradually, and a highlight moves across it. */
  running?: boolean;
  /** How long a change of the width takes while `running`, in ms. */
  duration?: number;
  /** The colors that the filled part takes one after the other while `running`. */
  colors?: readonly string[];
  /** Whether a highlight moves across the filled part while `running`. True by default. */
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
    // Native animations can't change a width.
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
      Animated.timing(cycle, {
        toValue: 1,
        duration: 2000,
        easing: Easing.linear,
        useNativeDriver: supportsNativeDriver,
      }),
    );
    animation.start();
    return () => animation.stop();
  }, [cycle]);

  const width = fillRatio.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] });
  // An interpolation needs at least two colors.
  const [firstColor = theme.accent] = colors;
  const colorStops = colors.length > 1 ? [...colors] : [firstColor, firstColor];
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
