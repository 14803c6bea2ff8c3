/** A heading with a large icon, for forms that register, change or cancel an account. */
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../widgets/Icon';
import { Text } from '../widgets/Text';
import { colors, font } from '../widgets/theme';

export const IconHeading = ({ icon, title, danger }: { icon: IconName; title: string; danger?: boolean }) => (
  <View style={styles.head}>
    <View style={[styles.disc, danger && styles.danger]}>
      <Icon name={icon} size={32} color={danger ? colors.bad : colors.accent} />
    </View>
    <Text role="heading" style={styles.title}>
      {title}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  head: { alignItems: 'center', gap: 12, paddingVertical: 8 },
  disc: {
    width: 64,
    height: 64,
    borderRadius: 32,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  danger: { backgroundColor: colors.badSoft },
  title: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
});
