/** The brand word as a wave of letters: the first thing that everybody sees, so it needs nothing but the toolkit. */
import { useEffect, useState } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { Text } from '../Text';
import { colors } from '../theme';

export interface VelmoraxLoadingProps {
  text?: string;
  size?: number;
  color?: string;
  /** Of the line below the word. */
  dimColor?: string;
  /** "bounce": each letter jumps in turn. "flow": each lights up in turn, while a dot runs along a line below. */
  variant?: 'bounce' | 'flow';
  /** Of one wave, in ms. */
  duration?: number;
  /** On each side of every letter. */
  gap?: number;
  /** Height of a jump. */
  lift?: number;
  /** In the middle of a layer that covers its parent. */
  fullscreen?: boolean;
  backgroundColor?: string;
  textStyle?: StyleProp<TextStyle>;
  style?: StyleProp<ViewStyle>;
}

/** Each letter's share of the wave, in ms. */
const slotTime = 180;

export function VelmoraxLoading({
  text = 'Velmorax',
  size = 28,
  color = colors.accent,
  dimColor = 'rgba(233,143,54,0.35)',
  variant = 'bounce',
  duration,
  gap = 2,
  lift = size * 0.32,
  fullscreen,
  backgroundColor = 'rgba(255,255,255,0.92)',
  textStyle,
  style,
}: VelmoraxLoadingProps) {
  const letters = Array.from(text);
  const count = letters.length || 1;
  const cycle = duration || count * slotTime;
  const [progress] = useState(() => new Animated.Value(0));
  const [width, setWidth] = useState(0);
  useEffect(() => {
    progress.setValue(0);
    const wave = Animated.loop(
      Animated.timing(progress, {
        toValue: 1,
        duration: cycle,
        easing: Easing.linear,
        useNativeDriver: nativeDriver,
        isInteraction: false,
      }),
    );
    wave.start();
    return () => wave.stop();
  }, [progress, cycle]);

  const flows = variant === 'flow';
  const dot = Math.max(size * 0.18, 5);
  const word = (
    <View role="progressbar" aria-label={text} style={[styles.word, style]}>
      <View style={styles.letters}>
        {letters.map((letter, n) => {
          const along = (rest: number, peak: number) => progress.interpolate(letterCurve(n, count, rest, peak));
          return (
            <Animated.View
              // oxlint-disable-next-line react/no-array-index-key -- letters repeat
              key={n}
              style={
                flows
                  ? { opacity: along(0.35, 1), transform: [{ scale: along(1, 1.12) }] }
                  : { transform: [{ translateY: along(0, -lift) }] }
              }
            >
              <Text style={[styles.letter, { fontSize: size, color, marginHorizontal: gap }, textStyle]}>{letter}</Text>
            </Animated.View>
          );
        })}
      </View>
      {flows ? (
        <View
          style={[styles.line, { marginTop: size * 0.28, backgroundColor: dimColor }]}
          onLayout={event => setWidth(event.nativeEvent.layout.width)}
        >
          <Animated.View
            style={{
              width: dot,
              height: dot,
              marginLeft: -dot / 2,
              borderRadius: dot,
              backgroundColor: color,
              transform: [{ translateX: Animated.multiply(progress, width) }],
            }}
          />
        </View>
      ) : null}
    </View>
  );
  return fullscreen ? <View style={[styles.cover, { backgroundColor }]}>{word}</View> : word;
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
  cover: { position: 'absolute', inset: 0, justifyContent: 'center' },
  word: { alignSelf: 'center' },
  letters: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'center' },
  letter: { fontWeight: '800', includeFontPadding: false },
  line: { height: 2, borderRadius: 1, justifyContent: 'center' },
});
