/** The switch. */
import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { Reach } from '../../platform/input/Reach';
import { colors } from '../theme';
import { afterTyping } from '../Touch';

export interface SwitchProps {
  /** It shows what its owner says, never what was tapped. Nothing while nobody knows: then it is pale. */
  on: boolean | undefined;
  label: string;
  onPress: () => void;
  /** No tap counts, and it looks as ever. Unless told otherwise no tap counts while nobody knows how it stands. */
  disabled?: boolean;
  /** While it is off and on. */
  trackColor?: { false: string; true: string };
  thumbColor?: string;
  trackWidth?: number;
  trackHeight?: number;
  /** Unless told otherwise it is round and fills the track. */
  thumbWidth?: number;
  thumbHeight?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

const inset = 3;
const reach = 8;
const orange = { false: colors.faint, true: colors.accent };

export function Switch({
  on: told,
  label,
  onPress,
  disabled = told === undefined,
  trackColor = orange,
  thumbColor = colors.card,
  trackWidth = 48,
  trackHeight = 28,
  thumbWidth = trackHeight - 2 * inset,
  thumbHeight = trackHeight - 2 * inset,
  style,
  testID,
}: SwitchProps) {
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
  const translateX = place.interpolate({ inputRange: [0, 1], outputRange: [0, trackWidth - 2 * inset - thumbWidth] });
  return (
    <Pressable
      {...afterTyping(onPress)}
      testID={testID}
      role="switch"
      aria-label={label}
      // What nobody knows is not read out as "off".
      aria-checked={told}
      disabled={disabled}
      aria-disabled={disabled || undefined}
      hitSlop={reach}
      style={({ pressed }) => [
        styles.track,
        { width: trackWidth, height: trackHeight, backgroundColor: on ? trackColor.true : trackColor.false },
        pressed && styles.pressed,
        isUnknown && styles.unknown,
        style,
      ]}
    >
      <Reach by={reach} />
      <Animated.View
        style={[
          styles.thumb,
          { width: thumbWidth, height: thumbHeight, backgroundColor: thumbColor, transform: [{ translateX }] },
        ]}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  track: { borderRadius: 99, paddingHorizontal: inset, justifyContent: 'center' },
  pressed: { opacity: 0.7 },
  unknown: { opacity: 0.45 },
  thumb: { borderRadius: 99 },
});
