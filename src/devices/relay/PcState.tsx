/** What the computer behind a power-on stick is doing, as a picture that moves while something is under way. */
import { useEffect, useState } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';

import { nativeDriver } from '../../platform/display/animation';
import { t, type TextKey } from '../../shell/i18n';
import { Picture, type PictureName } from '../../widgets/Picture';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';

interface Look {
  picture: PictureName;
  text: TextKey | '--';
  color: string;
  ground: string;
  still?: true;
}
/** By the code that the stick reports; any other one is sleep. */
const looks: Partial<Record<number, Look>> = {
  0: { picture: 'computer', text: 'KAIJIBANG已关机', color: colors.quiet, ground: colors.page, still: true },
  1: { picture: 'computer', text: 'KAIJIBANG已开机', color: colors.good, ground: colors.goodSoft, still: true },
  2: { picture: 'power', text: 'KAIJIBANG正在开机', color: colors.good, ground: colors.goodSoft },
  3: { picture: 'power', text: 'KAIJIBANG正在软关机', color: colors.quiet, ground: colors.page },
  4: { picture: 'plugOff', text: 'KAIJIBANG正在强制关机', color: colors.bad, ground: colors.badSoft },
  5: { picture: 'restart', text: 'KAIJIBANG正在重启', color: colors.accentDeep, ground: colors.accentSoft },
};
const unknown: Look = { picture: 'computer', text: '--', color: colors.quiet, ground: colors.page, still: true };
const sleeping: Look = { picture: 'sleep', text: 'KAIJIBANG正在休眠', color: colors.cool, ground: colors.coolSoft };

export const PcState = ({ code }: { code: number }) => {
  const { picture, text, color, ground, still } = looks[code] ?? (Number.isNaN(code) ? unknown : sleeping);
  const [breath] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (still) return breath.setValue(1);
    const step = { duration: 800, easing: Easing.inOut(Easing.quad), useNativeDriver: nativeDriver };
    const breathing = Animated.loop(
      Animated.sequence([
        Animated.timing(breath, { toValue: 0.35, ...step }),
        Animated.timing(breath, { toValue: 1, ...step }),
      ]),
    );
    breathing.start();
    return () => breathing.stop();
  }, [breath, still]);
  return (
    <View style={styles.all}>
      <View style={[styles.ring, { backgroundColor: ground }]}>
        <Animated.View style={{ opacity: breath }}>
          <Picture name={picture} size={64} color={color} />
        </Animated.View>
      </View>
      <Text style={styles.text} testID="pc-state">
        {text === '--' ? text : t(text)}
      </Text>
    </View>
  );
};

const styles = StyleSheet.create({
  all: { alignItems: 'center', gap: 12, paddingTop: 22, paddingBottom: 18 },
  ring: { width: 128, height: 128, borderRadius: 64, alignItems: 'center', justifyContent: 'center' },
  text: { fontSize: font.title, fontWeight: '600' },
});
