/** An on/off switch. */
import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { HitSlop } from '../../platform/input/HitSlop';
import { colors } from '../theme';
import { dismissKeyboardBeforePress } from '../Touch';

export interface SwitchProps {
  /**
   * The shown state. A tap only runs `onPress`, which must change this prop. `undefined` while the state is unknown:
   * the switch is then dimmed.
   */
  on: boolean | undefined;
  label: string;
  onPress: () => void;
  /** Ignores taps, without looking different. By default true while the state is unknown. */
  disabled?: boolean;
  /** The colors of the track: `false` while the switch is off, `true` while it is on. */
  trackColor?: { false: string; true: string };
  thumbColor?: string;
  trackWidth?: number;
  trackHeight?: number;
  /** By default, the thumb is round and as high as the track allows. */
  thumbWidth?: number;
  thumbHeight?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

const thumbInset = 3;
const tapMargin = 8;
const defaultTrackColor = { false: colors.faint, true: colors.accent };

export function Switch({
  on: reportedState,
  label,
  onPress,
  disabled = reportedState === undefined,
  trackColor = defaultTrackColor,
  thumbColor = colors.card,
  trackWidth = 48,
  trackHeight = 28,
  thumbWidth = trackHeight - 2 * thumbInset,
  thumbHeight = trackHeight - 2 * thumbInset,
  style,
  testID,
}: SwitchProps) {
  const on = reportedState === true;
  const isUnknown = reportedState === undefined;
  const [thumbPosition] = useState(() => new Animated.Value(Number(on)));
  const lastOn = useRef(on);
  useEffect(() => {
    // Animate only a change of the state, not the first render.
    if (lastOn.current === on) return undefined;
    lastOn.current = on;
    const animation = Animated.timing(thumbPosition, {
      toValue: Number(on),
      duration: 200,
      easing: Easing.linear,
      useNativeDriver: supportsNativeDriver,
    });
    animation.start();
    return () => animation.stop();
  }, [on, thumbPosition]);
  const translateX = thumbPosition.interpolate({
    inputRange: [0, 1],
    outputRange: [0, trackWidth - 2 * thumbInset - thumbWidth],
  });
  return (
    <Pressable
      {...dismissKeyboardBeforePress(onPress)}
      testID={testID}
      role="switch"
      aria-label={label}
      // Not `on`: while the state is unknown, screen readers must not announce "off".
      aria-checked={reportedState}
      disabled={disabled}
      aria-disabled={disabled || undefined}
      hitSlop={tapMargin}
      style={({ pressed }) => [
        styles.track,
        { width: trackWidth, height: trackHeight, backgroundColor: on ? trackColor.true : trackColor.false },
        pressed && styles.pressed,
        isUnknown && styles.unknown,
        style,
      ]}
    >
      <HitSlop size={tapMargin} />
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
  track: { borderRadius: 99, paddingHorizontal: thumbInset, justifyContent: 'center' },
  pressed: { opacity: 0.7 },
  unknown: { opacity: 0.45 },
  thumb: { borderRadius: 99 },
});
