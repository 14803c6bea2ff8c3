/** The switch. */
import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, Pressable, StyleSheet } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { Reach } from '../../platform/input/Reach';
import { colors } from '../theme';
import { afterTyping } from '../Touch';

export interface SwitchProps {
  /** It shows what its owner says, never what was tapped. Nothing while nobody knows: then it is pale, and no tap counts. */
  on: boolean | undefined;
  label: string;
  onPress: () => void;
  testID?: string;
}

const trackWidth = 48;
const trackHeight = 28;
const inset = 3;
const reach = 8;

export function Switch({ on: told, label, onPress, testID }: SwitchProps) {
  const on = told === true;
  const isUnknown = told === undefined;
  const [place] = useState(() => new Animated.Value(Number(on)));
  const shown = useRef(on);
  useEffect(() => {
    if (shown.current === on) return undefined;
    shown.current = on;
    const slide = Animated.timing(place, {
      toValue: Number(on),
      duration: 200,
      easing: Easing.linear,
      useNativeDriver: nativeDriver,
    });
    slide.start();
    return () => slide.stop();
  }, [on, place]);
  const thumb = trackHeight - 2 * inset;
  const translateX = place.interpolate({ inputRange: [0, 1], outputRange: [0, trackWidth - trackHeight] });
  return (
    <Pressable
      {...afterTyping(onPress)}
      testID={testID}
      role="switch"
      aria-label={label}
      aria-checked={on}
      disabled={isUnknown}
      aria-disabled={isUnknown || undefined}
      hitSlop={reach}
      style={({ pressed }) => [
        styles.track,
        { width: trackWidth, height: trackHeight, backgroundColor: on ? colors.accent : colors.faint },
        pressed && styles.pressed,
        isUnknown && styles.unknown,
      ]}
    >
      <Reach by={reach} />
      <Animated.View style={[styles.thumb, { width: thumb, height: thumb, transform: [{ translateX }] }]} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  track: { borderRadius: 99, padding: inset },
  pressed: { opacity: 0.7 },
  unknown: { opacity: 0.45 },
  thumb: { borderRadius: 99, backgroundColor: colors.card },
});
