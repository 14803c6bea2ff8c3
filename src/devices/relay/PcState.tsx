/**
 * The state of the computer behind a power-on stick. The icon pulsates while the computer sleeps or changes its state.
 */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { t, type TextKey } from '../../shell/i18n';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

interface Appearance {
  icon: IconName;
  text: TextKey | '--';
  color: string;
  background: string;
  /** The icon doesn't pulsate. */
  isStill?: true;
}
/**
 * The appearance of each state, by the code that the stick reports. All other codes mean that the computer is sleeping.
 */
const appearances: Partial<Record<number, Appearance>> = {
  0: { icon: 'computer', text: 'KAIJIBANG已关机', color: colors.quiet, background: colors.page, isStill: true },
  1: { icon: 'computer', text: 'KAIJIBANG已开机', color: colors.good, background: colors.goodSoft, isStill: true },
  2: { icon: 'power', text: 'KAIJIBANG正在开机', color: colors.good, background: colors.goodSoft },
  3: { icon: 'power', text: 'KAIJIBANG正在软关机', color: colors.quiet, background: colors.page },
  4: { icon: 'plugOff', text: 'KAIJIBANG正在强制关机', color: colors.bad, background: colors.badSoft },
  5: { icon: 'restart', text: 'KAIJIBANG正在重启', color: colors.accentDeep, background: colors.accentSoft },
};
const unknownState: Appearance = {
  icon: 'computer',
  text: '--',
  color: colors.quiet,
  background: colors.page,
  isStill: true,
};
const sleepingState: Appearance = {
  icon: 'sleep',
  text: 'KAIJIBANG正在休眠',
  color: colors.cool,
  background: colors.coolSoft,
};

function findAppearance(code: number): Appearance {
  if (Number.isNaN(code)) return unknownState;
  return appearances[code] ?? sleepingState;
}

export const PcState = ({ code }: { code: number }) => {
  const { icon, text, color, background, isStill } = findAppearance(code);
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (isStill) return opacity.setValue(1);
    const animationOptions = {
      duration: 800,
      easing: Easing.inOut(Easing.quad),
      useNativeDriver: supportsNativeDriver,
    };
    const pulse = Animated.loop(
      Animated.sequence([
        Animated.timing(opacity, { toValue: 0.35, ...animationOptions }),
        Animated.timing(opacity, { toValue: 1, ...animationOptions }),
      ]),
    );
    pulse.start();
    return () => pulse.stop();
  }, [opacity, isStill]);
  return (
    <View style={styles.container}>
      <View style={[styles.ring, { backgroundColor: background }]}>
        <Animated.View style={{ opacity }}>
          <Icon name={icon} size={64} color={color} />
        </Animated.View>
      </View>
      <Text style={styles.text} testID="pc-state">
        {text === '--' ? text : t(text)}
      </Text>
    </View>
  );
};

const styles = StyleSheet.create({
  container: { alignItems: 'center', gap: 12, paddingTop: 22, paddingBottom: 18 },
  ring: { width: 128, height: 128, borderRadius: 64, alignItems: 'center', justifyContent: 'center' },
  text: { fontSize: font.title, fontWeight: '600' },
});
