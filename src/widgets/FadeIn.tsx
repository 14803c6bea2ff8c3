/** Shows its content after a moment, so that what is over at once never flashes up. It takes its room and the taps from the start. */
import { type ReactNode, useEffect, useState } from 'react';
import { Animated, type StyleProp, type ViewStyle } from 'react-native';

import { nativeDriver } from '../platform/display/nativeDriver';

export function FadeIn({
  delay,
  style,
  children,
}: {
  delay: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}) {
  // Not quite nothing: what an iPhone can't see at all it doesn't let catch taps either.
  const [opacity] = useState(() => new Animated.Value(0.02));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, delay: delay, duration: 200, useNativeDriver: nativeDriver }).start();
  }, [opacity, delay]);
  return <Animated.View style={[style, { opacity }]}>{children}</Animated.View>;
}
