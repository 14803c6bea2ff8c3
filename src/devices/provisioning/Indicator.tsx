/** A module with its pairing button and its light: once with a finger on the button, once flashing. */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { Picture } from '../../widgets/Picture';
import { colors, radius } from '../../widgets/theme';

/** One round of the light, in beats: 1 is lit. */
const rounds = { fourTimes: '1010101000000', fast: '10101010' };
/**
 * In milliseconds. A round of `fourTimes` has 13 beats and lasts 2340 ms, the last 1080 of them a
 * dark pause; `fast` has 8 beats and lasts 1440 ms.
 */
const beat = 180;

export type Flashing = keyof typeof rounds;

/**
 * `light` is drawn inside the lamp, while `children` come after the module and so lie over it.
 * Screen readers skip the whole drawing, so its meaning has to be given in words beside it.
 */
const Module = ({ light, children }: { light?: ReactNode; children?: ReactNode }) => (
  <View aria-hidden style={styles.ground}>
    <View style={styles.module}>
      <View style={styles.lamp}>{light}</View>
      <View style={styles.button} />
    </View>
    {children}
  </View>
);

export const HeldButton = () => (
  <Module>
    <View style={styles.finger}>
      <Picture name="finger" size={52} color={colors.accent} />
    </View>
  </Module>
);

export function Indicator({ flashing }: { flashing: Flashing }) {
  const round = rounds[flashing].split('').map(Number);
  const beats = round.length;
  // The initializer runs once, so the same animated value survives every render and the running
  // loop keeps its target.
  const [time] = useState(() => new Animated.Value(0));
  // Linear easing makes `time` equal to the current beat, which the interpolation below relies on.
  // The cleanup stops the loop when the drawing goes away or the number of beats changes.
  useEffect(() => {
    const timing = { toValue: beats, duration: beats * beat, easing: Easing.linear, useNativeDriver: nativeDriver };
    const loop = Animated.loop(Animated.timing(time, timing));
    loop.start();
    return () => loop.stop();
  }, [time, beats]);
  // Each beat gives two points with the same brightness, at n and n + 0.9, so the light holds and
  // then changes within the last tenth, 18 ms. For "10" the points 0, 0.9, 1 and 1.9 map to 1, 1,
  // 0 and 0. After the last point the value stays level, as both ends of that segment are equal.
  const opacity = time.interpolate({
    inputRange: round.flatMap((_, n) => [n, n + 0.9]),
    outputRange: round.flatMap(lit => [lit, lit]),
  });
  return <Module light={<Animated.View style={[styles.lit, { opacity }]} />} />;
}

/**
 * `as const` keeps the literal types; as plain strings these values would not fit the style types
 * once spread.
 */
const middle = { alignItems: 'center', justifyContent: 'center' } as const;
/**
 * `lit` fills the lamp, so at opacity 0 the lamp's own grey shows through as the unlit state.
 */
const styles = StyleSheet.create({
  ground: { ...middle, width: 100, height: 100, borderRadius: radius.card, backgroundColor: colors.page },
  module: {
    ...middle,
    width: 58,
    height: 72,
    gap: 10,
    borderRadius: 12,
    borderWidth: 2,
    borderColor: colors.faint,
    backgroundColor: colors.card,
  },
  lamp: { width: 12, height: 12, borderRadius: 6, backgroundColor: colors.rim },
  lit: { flex: 1, borderRadius: 6, backgroundColor: colors.cool, boxShadow: '0 0 9px 3px rgba(47,125,225,0.6)' },
  button: { width: 24, height: 24, borderRadius: 12, backgroundColor: colors.rim },
  finger: { position: 'absolute', left: 26, top: 44 },
});
