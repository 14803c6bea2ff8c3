/** The animated content of a power supply's AI tile, shown while the supply runs a program by itself. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { t } from '../../shell/i18n';
import { Icon } from '../Icon';
import { Text } from '../Text';
import { font, radius } from '../theme';

/** Returns a value that rises from 0 to 1 within `duration` ms, again and again. */
function useLoopingAnimation(duration: number): Animated.Value {
  const [phase] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const config = {
      toValue: 1,
      duration,
      easing: Easing.linear,
      useNativeDriver: supportsNativeDriver,
      isInteraction: false,
    };
    const animation = Animated.loop(Animated.timing(phase, config));
    animation.start();
    return () => animation.stop();
  }, [phase, duration]);
  return phase;
}

const interpolate = (phase: Animated.Value, inputRange: number[], outputRange: number[]) =>
  phase.interpolate({ inputRange, outputRange });

export function AuroraStyleView() {
  const breathPhase = useLoopingAnimation(6000);
  const rotationPhase = useLoopingAnimation(5000);
  return (
    <View style={styles.tile} testID="aurora">
      <Animated.View
        style={[
          styles.background,
          { opacity: interpolate(breathPhase, [0, 0.25, 0.5, 0.75, 1], [0.9, 0.7, 0.9, 0.7, 0.9]) },
        ]}
      >
        <Animated.View
          style={[
            styles.background,
            styles.darkBackground,
            { opacity: interpolate(breathPhase, [0, 0.5, 1], [0, 1, 0]) },
          ]}
        />
      </Animated.View>
      <Animated.View
        style={[
          styles.frame,
          {
            opacity: interpolate(rotationPhase, [0, 0.3, 0.7, 1], [0.3, 0.6, 0.8, 0.3]),
            transform: [{ rotate: rotationPhase.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '360deg'] }) }],
          },
        ]}
      />
      {/* Without a view around it, browsers draw the icon below the background. */}
      <View>
        <Icon name="ai" size={26} color={glowColor} />
      </View>
      <Text numberOfLines={1} style={styles.text}>
        {t('DIANYUANAI序列控制')}
      </Text>
    </View>
  );
}

const glowColor = '#ffc978';
const fillParent = { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 } as const;

const styles = StyleSheet.create({
  tile: {
    ...fillParent,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  background: { ...fillParent, backgroundColor: '#0d47a1' },
  darkBackground: { backgroundColor: '#1a237e' },
  frame: { ...fillParent, borderWidth: 2, borderRadius: 22, borderColor: 'rgba(255,167,38,0.4)' },
  text: { color: glowColor, fontSize: font.small },
});
