/** Stands where a list has nothing to show. */
import { StyleSheet, View } from 'react-native';

import { Picture, type PictureName } from './Picture';
import { Text } from './Text';
import { colors, font } from './theme';

/** The first line says what is missing, the others what to do about it. */
export const Empty = ({ picture, lines }: { picture: PictureName; lines: readonly string[] }) => (
  <View style={styles.box}>
    <Picture name={picture} size={48} color={colors.faint} />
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
