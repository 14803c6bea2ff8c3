/** A bar that shows that something runs: its colour wanders, and a gleam passes over it. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { clamp } from '../../../shell/clamp';
import { nativeDriver } from '../../../platform/display/animation';
import { colors as theme } from '../../../widgets/theme';

const colors = ['#FF6B6B', '#4ECDC4', '#45B7D1'];

/** `progress` is in percent. */
export function ColorfulProgressBar({ progress, height }: { progress: number; height: number }) {
  const [fill] = useState(() => new Animated.Value(0));
  const [cycle] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const toValue = clamp(progress, 0, 100) / 100;
    // A width is layout, which only the app's own code can move.
    const growing = Animated.timing(fill, {
      toValue,
      duration: 1000,
      easing: Easing.out(Easing.ease),
      useNativeDriver: false,
    });
    growing.start();
    return () => growing.stop();
  }, [fill, progress]);
  useEffect(() => {
    const loop = Animated.loop(
      Animated.timing(cycle, { toValue: 1, duration: 2000, easing: Easing.linear, useNativeDriver: nativeDriver }),
    );
    loop.start();
    return () => loop.stop();
  }, [cycle]);

  const shape = { height, borderRadius: height / 2, overflow: 'hidden' } as const;
  const width = fill.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] });
  const backgroundColor = cycle.interpolate({
    inputRange: colors.map((_, n) => n / (colors.length - 1)),
    outputRange: colors,
  });
  const translateX = cycle.interpolate({ inputRange: [0, 1], outputRange: [-100, 200] });
  return (
    <View style={[styles.track, shape]} testID="running-bar">
      <Animated.View style={[shape, { width }]}>
        <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor }]} />
        <Animated.View style={[StyleSheet.absoluteFill, { transform: [{ translateX }] }]}>
          <View style={styles.highlight} />
        </Animated.View>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  track: { width: '100%', backgroundColor: theme.line },
  highlight: { flex: 1, backgroundColor: 'rgba(255,255,255,0.2)', transform: [{ skewX: '-20deg' }] },
});
