/**
 * The loading animation: the brand name as a wave of letters. It is shown while the app starts, so it imports very
 * little.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing, type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { Text } from '../Text';
import { colors } from '../theme';

export interface VelmoraxLoadingProps {
  text?: string;
  size?: number;
  color?: string;
  /** The color of the line below the word. */
  dimColor?: string;
  /** "bounce": each letter jumps in turn. "flow": each lights up in turn, while a dot runs along a line below. */
  variant?: 'bounce' | 'flow';
  /** The duration of one wave, in ms. */
  duration?: number;
  /** The space on each side of every letter, in points. */
  gap?: number;
  /** The height of a jump, in points. */
  lift?: number;
  /** Covers the parent with `backgroundColor` and centers the word. */
  fullscreen?: boolean;
  backgroundColor?: string;
  textStyle?: StyleProp<TextStyle>;
  style?: StyleProp<ViewStyle>;
}

/** How much each letter adds to the default duration of a wave, in ms. */
const timePerLetter = 180;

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
  const cycleDuration = duration || count * timePerLetter;
  const [progress] = useState(() => new Animated.Value(0));
  const [width, setWidth] = useState(0);
  useEffect(() => {
    progress.setValue(0);
    const animation = Animated.loop(
      Animated.timing(progress, {
        toValue: 1,
        duration: cycleDuration,
        easing: Easing.linear,
        useNativeDriver: supportsNativeDriver,
        isInteraction: false,
      }),
    );
    animation.start();
    return () => animation.stop();
  }, [progress, cycleDuration]);

  const isFlow = variant === 'flow';
  const dotSize = Math.max(size * 0.18, 5);
  const loadingWord = (
    <View role="progressbar" aria-label={text} style={[styles.word, style]}>
      <View style={styles.letters}>
        {letters.map((letter, n) => {
          const interpolateLetter = (restValue: number, peakValue: number) =>
            progress.interpolate(letterKeyframes(n, count, restValue, peakValue));
          return (
            <Animated.View
              // oxlint-disable-next-line react/no-array-index-key -- letters repeat
              key={n}
              style={
                isFlow
                  ? { opacity: interpolateLetter(0.35, 1), transform: [{ scale: interpolateLetter(1, 1.12) }] }
                  : { transform: [{ translateY: interpolateLetter(0, -lift) }] }
              }
            >
              <Text style={[styles.letter, { fontSize: size, color, marginHorizontal: gap }, textStyle]}>{letter}</Text>
            </Animated.View>
          );
        })}
      </View>
      {isFlow ? (
        <View
          style={[styles.line, { marginTop: size * 0.28, backgroundColor: dimColor }]}
          onLayout={event => setWidth(event.nativeEvent.layout.width)}
        >
          <Animated.View
            style={{
              width: dotSize,
              height: dotSize,
              marginLeft: -dotSize / 2,
              borderRadius: dotSize,
              backgroundColor: color,
              transform: [{ translateX: Animated.multiply(progress, width) }],
            }}
          />
        </View>
      ) : null}
    </View>
  );
  return fullscreen ? <View style={[styles.fullscreen, { backgroundColor }]}>{loadingWord}</View> : loadingWord;
}

/**
 * Returns the keyframes of one letter: it moves to its peak and back during its own part of the wave, and rests
 * otherwise.
 */
export function letterKeyframes(letter: number, count: number, restValue: number, peakValue: number) {
  const inputRange = [0];
  const outputRange = [restValue];
  const keyframes: [number, number][] = [
    [letter / count, restValue],
    [(letter + 0.5) / count, peakValue],
    [(letter + 1) / count, restValue],
  ];
  for (const [position, value] of keyframes) {
    // The animation starts with 0 and ends with 1, and no position may occur twice.
    const isNewPosition = position > inputRange.at(-1)! && position < 1;
    if (!isNewPosition) continue;
    inputRange.push(position);
    outputRange.push(value);
  }
  return { inputRange: [...inputRange, 1], outputRange: [...outputRange, restValue] };
}

const styles = StyleSheet.create({
  fullscreen: { position: 'absolute', inset: 0, justifyContent: 'center' },
  word: { alignSelf: 'center' },
  letters: { flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'center' },
  letter: { fontWeight: '800', includeFontPadding: false },
  line: { height: 2, borderRadius: 1, justifyContent: 'center' },
});
