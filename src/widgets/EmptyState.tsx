/** Shown in place of a list that has no items. */
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from './Icon';
import { Text } from './Text';
import { colors, font } from './theme';

/** The first of the `lines` says what is missing. The others are smaller, and say what the user can do. */
export const EmptyState = ({ icon, lines }: { icon: IconName; lines: readonly string[] }) => (
  <View style={styles.box}>
    <Icon name={icon} size={48} color={colors.faint} />
    {lines.map((line, n) => (
      <Text key={line} style={[styles.line, n > 0 && styles.hint]}>
        {line}
      </Text>
    ))}
  </View>
);

const styles = StyleSheet.create({
  box: { alignItems: 'center', gap: 10, paddingHorizontal: 24, paddingVertical: 28 },
  line: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet },
  hint: { fontSize: font.small, lineHeight: 19 },
});
