/** A ring that shows a progress: it is filled clockwise from the top. */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { clamp } from '../../shell/clamp';
import { colors } from '../theme';

export interface RingProgressProps {
  size?: number;
  /** From 0 to 1. */
  progress?: number;
  thickness?: number;
  color?: string;
  trackColor?: string;
  /** The color of the disc that contains the children. */
  centerColor?: string;
  children?: ReactNode;
}

const clampProgress = (progress: number): number => clamp(progress || 0, 0, 1);

/**
 * The left and the right half of the ring are two half discs. Each rotates into a view of the same size, which hides
 * the part of the half disc that is still outside.
 */
export function RingProgress({
  size = 168,
  progress = 0,
  thickness = 12,
  color = colors.accent,
  trackColor = colors.line,
  centerColor = colors.card,
  children,
}: RingProgressProps) {
  const [animatedProgress] = useState(() => new Animated.Value(clampProgress(progress)));
  useEffect(() => {
    Animated.timing(animatedProgress, {
      toValue: clampProgress(progress),
      duration: 400,
      easing: Easing.out(Easing.quad),
      useNativeDriver: supportsNativeDriver,
    }).start();
  }, [progress, animatedProgress]);
  const radius = size / 2;
  /** Renders one half of the ring. It fills while the progress rises from `startProgress` by 0.5. */
  const renderHalf = (side: 'left' | 'right', startProgress: number) => {
    const rotate = animatedProgress.interpolate({
      inputRange: [startProgress, startProgress + 0.5],
      outputRange: ['-180deg', '0deg'],
      extrapolate: 'clamp',
    });
    const roundedCorners =
      side === 'left'
        ? { borderTopLeftRadius: radius, borderBottomLeftRadius: radius }
        : { borderTopRightRadius: radius, borderBottomRightRadius: radius };
    return (
      <View style={[styles.window, { [side]: 0, width: radius, height: size }]}>
        <Animated.View style={[styles.rotor, { [side]: 0, width: size, height: size, transform: [{ rotate }] }]}>
          <View
            style={[styles.rotor, { [side]: 0, width: radius, height: size, backgroundColor: color }, roundedCorners]}
          />
        </Animated.View>
      </View>
    );
  };
  return (
    <View
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(clampProgress(progress) * 100)}
      style={{ width: size, height: size, borderRadius: radius, backgroundColor: trackColor }}
    >
      {renderHalf('right', 0)}
      {renderHalf('left', 0.5)}
      <View
        style={[styles.center, { inset: thickness, borderRadius: radius - thickness, backgroundColor: centerColor }]}
      >
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  window: { position: 'absolute', top: 0, overflow: 'hidden' },
  rotor: { position: 'absolute', top: 0 },
  center: { position: 'absolute', alignItems: 'center', justifyContent: 'center' },
});
