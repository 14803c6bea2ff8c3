/** Buttons that switch the computer behind a power-on stick on and off, or restart it. */
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import type { PcAction } from './PcStick';

const actions: { method: PcAction; icon: IconName; color: string; text: TextKey; question: TextKey }[] = [
  {
    method: 'poweron',
    icon: 'power',
    color: colors.good,
    text: 'KAIJIBANG开机',
    question: 'KAIJIBANG您确认要进行开机操作吗',
  },
  {
    method: 'softoff',
    icon: 'power',
    color: colors.quiet,
    text: 'KAIJIBANG关机',
    question: 'KAIJIBANG您确认要进行关机操作吗',
  },
  {
    method: 'forceoff',
    icon: 'plugOff',
    color: colors.bad,
    text: 'KAIJIBANG强制关机',
    question: 'KAIJIBANG您确认要进行强制关机操作吗',
  },
  {
    method: 'restart',
    icon: 'restart',
    color: colors.accent,
    text: 'KAIJIBANG重启',
    question: 'KAIJIBANG您确认要进行重启操作吗',
  },
];

export const PcActions = ({ onPress }: { onPress: (method: PcAction, question: TextKey) => void }) => (
  <View style={styles.row}>
    {actions.map(({ method, icon, color, text, question }) => (
      <Touch key={method} onPress={() => onPress(method, question)} style={styles.action} testID={method}>
        <View style={styles.iconCircle}>
          <Icon name={icon} size={28} color={color} />
        </View>
        <Text style={styles.text}>{t(text)}</Text>
      </Touch>
    ))}
  </View>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', paddingVertical: 14, marginHorizontal: -8 },
  action: { flex: 1, alignItems: 'center', gap: 8 },
  iconCircle: {
    width: 60,
    height: 60,
    borderRadius: 30,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  text: { fontSize: font.small, textAlign: 'center' },
});
