/** The brand word as a wave of letters: the first thing that everybody sees, so it needs nothing but the toolkit. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { Text } from '../Text';
import { colors } from '../theme';

const word = 'Velmorax';
const size = 28;
/** Height of a jump. */
const lift = size * 0.32;
/** Each letter's share of the wave, in ms. */
const slotTime = 180;

export function VelmoraxLoading() {
  const [progress] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const wave = Animated.loop(
      Animated.timing(progress, {
        toValue: 1,
        duration: word.length * slotTime,
        easing: Easing.linear,
        useNativeDriver: nativeDriver,
        isInteraction: false,
      }),
    );
    wave.start();
    return () => wave.stop();
  }, [progress]);

  return (
    <View role="progressbar" aria-label={word} style={styles.letters}>
      {Array.from(word, (letter, n) => (
        <Animated.View
          key={n}
          style={{ transform: [{ translateY: progress.interpolate(letterCurve(n, word.length, 0, -lift)) }] }}
        >
          <Text style={styles.letter}>{letter}</Text>
        </Animated.View>
      ))}
    </View>
  );
}

/** One letter follows the wave: at rest, up to its peak and back within its own slot of the cycle. */
export function letterCurve(letter: number, count: number, rest: number, peak: number) {
  const inputRange = [0];
  const outputRange = [rest];
  const slot: [number, number][] = [
    [letter / count, rest],
    [(letter + 0.5) / count, peak],
    [(letter + 1) / count, rest],
  ];
  for (const [at, value] of slot)
    if (at > inputRange.at(-1)! && at < 1) {
      inputRange.push(at);
      outputRange.push(value);
    }
  return { inputRange: [...inputRange, 1], outputRange: [...outputRange, rest] };
}

const styles = StyleSheet.create({
  letters: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'center' },
  letter: { marginHorizontal: 2, color: colors.accent, fontSize: size, fontWeight: '800', includeFontPadding: false },
});
