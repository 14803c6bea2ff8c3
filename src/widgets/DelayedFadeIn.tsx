/**
 * Fades its children in after `delay` ms, so that an overlay that closes again quickly is never seen. The children take
 * up their space and receive taps from the start.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, type StyleProp, type ViewStyle } from 'react-native';

import { supportsNativeDriver } from '../platform/display/supportsNativeDriver';

export function DelayedFadeIn({
  delay,
  style,
  children,
}: {
  delay: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}) {
  // Not 0, because iOS sends no touches to a fully transparent view.
  const [opacity] = useState(() => new Animated.Value(0.02));
  useEffect(() => {
    Animated.timing(opacity, {
      toValue: 1,
      delay: delay,
      duration: 200,
      useNativeDriver: supportsNativeDriver,
    }).start();
  }, [opacity, delay]);
  return <Animated.View style={[style, { opacity }]}>{children}</Animated.View>;
}
