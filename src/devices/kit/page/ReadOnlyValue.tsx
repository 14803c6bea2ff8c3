/** A value that the user can't change, below its name. */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';

export interface ReadOnlyValueProps {
  name: string;
  value: string;
  /** For use beside a large reading. */
  small?: boolean;
  style?: StyleProp<ViewStyle>;
}

export const ReadOnlyValue = ({ name, value, small, style }: ReadOnlyValueProps) => (
  <View accessible style={style} testID="fact">
    <Text style={[styles.name, small && styles.smallName]}>{name}</Text>
    <Text style={[styles.value, !small && styles.largeValue]}>{value}</Text>
  </View>
);

const styles = StyleSheet.create({
  name: { fontSize: font.small, color: colors.quiet, textAlign: 'center' },
  smallName: { fontSize: font.small },
  value: { fontSize: font.small, fontWeight: '600', textAlign: 'center', fontVariant: ['tabular-nums'] },
  largeValue: { fontSize: font.text, lineHeight: 24 },
});
