/** An arrow that turns to a given angle, for example to show the wind direction. No screen uses it yet. */
import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { Path, Svg } from 'react-native-svg';

import { supportsNativeDriver } from '../../../platform/display/supportsNativeDriver';
import { colors } from '../../../widgets/theme';

const [width, height] = [10, 60];

/** `angle` is in degrees, from 0 to 360. */
export function RotatingArrow({ angle }: { angle: number }) {
  const [animatedAngle] = useState(() => new Animated.Value(angle));
  useEffect(() => {
    const animation = Animated.timing(animatedAngle, {
      toValue: angle,
      duration: 1000,
      easing: Easing.linear,
      useNativeDriver: supportsNativeDriver,
    });
    animation.start();
    return () => animation.stop();
  }, [animatedAngle, angle]);
  const rotate = animatedAngle.interpolate({ inputRange: [0, 360], outputRange: ['0deg', '360deg'] });
  return (
    <Animated.View style={{ width, height, transform: [{ rotate }] }}>
      <Svg width={width} height={height} viewBox={`0 0 ${width} ${height}`}>
        <Path d="M5 0L10 14H6.2V60H3.8V14H0Z" fill={colors.accent} />
      </Svg>
    </Animated.View>
  );
}
