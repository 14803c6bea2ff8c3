/** A text that opens another screen when tapped. */
import { type StyleProp, StyleSheet, type TextStyle } from 'react-native';

import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';

interface TextLinkProps {
  text: string;
  onPress: () => void;
  style?: StyleProp<TextStyle>;
}

export const TextLink = ({ text, onPress, style }: TextLinkProps) => (
  <Touch role="link" onPress={onPress} style={styles.link}>
    <Text style={[styles.text, style]}>{text}</Text>
  </Touch>
);

const styles = StyleSheet.create({
  link: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 2 },
  text: { color: colors.quiet, fontSize: font.small },
});
