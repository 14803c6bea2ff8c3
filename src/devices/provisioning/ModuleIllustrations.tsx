/** Drawings of a module with its pairing button and its indicator light. */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { Icon } from '../../widgets/Icon';
import { colors, radius } from '../../widgets/theme';

/** One cycle of the indicator light. Each digit is a beat: 1 is on, 0 is off. */
const flashPatterns = { fourTimes: '1010101000000', fast: '10101010' };
/** The duration of each beat in `flashPatterns`, in ms. */
const beatDuration = 180;

export type FlashPattern = keyof typeof flashPatterns;

const ModuleIllustration = ({ light, children }: { light?: ReactNode; children?: ReactNode }) => (
  <View aria-hidden style={styles.background}>
    <View style={styles.module}>
      <View style={styles.lamp}>{light}</View>
      <View style={styles.button} />
    </View>
    {children}
  </View>
);

/** A module whose pairing button is held down. */
export const HeldButtonIllustration = () => (
  <ModuleIllustration>
    <View style={styles.finger}>
      <Icon name="finger" size={52} color={colors.accent} />
    </View>
  </ModuleIllustration>
);

/** A module whose indicator light flashes. */
export function FlashingIndicator({ pattern }: { pattern: FlashPattern }) {
  const litBeats = flashPatterns[pattern].split('').map(Number);
  const beatCount = litBeats.length;
  const [currentBeat] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const timing = {
      toValue: beatCount,
      duration: beatCount * beatDuration,
      easing: Easing.linear,
      useNativeDriver: supportsNativeDriver,
    };
    const loop = Animated.loop(Animated.timing(currentBeat, timing));
    loop.start();
    return () => loop.stop();
  }, [currentBeat, beatCount]);
  // The light keeps its brightness for most of a beat, then quickly changes to that of the next beat.
  const opacity = currentBeat.interpolate({
    inputRange: litBeats.flatMap((_, n) => [n, n + 0.9]),
    outputRange: litBeats.flatMap(lit => [lit, lit]),
  });
  return <ModuleIllustration light={<Animated.View style={[styles.lit, { opacity }]} />} />;
}

const middle = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  background: { ...middle, width: 100, height: 100, borderRadius: radius.card, backgroundColor: colors.page },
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
  lamp: { width: 12, height: 12, borderRadius: 6, backgroundColor: colors.border },
  lit: { flex: 1, borderRadius: 6, backgroundColor: colors.cool, boxShadow: '0 0 9px 3px rgba(47,125,225,0.6)' },
  button: { width: 24, height: 24, borderRadius: 12, backgroundColor: colors.border },
  finger: { position: 'absolute', left: 26, top: 44 },
});
