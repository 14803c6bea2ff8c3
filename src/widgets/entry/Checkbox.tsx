/** A checkbox with a text. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { Icon } from '../Icon';
import { Text } from '../Text';
import { colors } from '../theme';
import { Touch } from '../Touch';

/** Only the box, for rows that handle the tap themselves. */
export const CheckboxIcon = ({ on, size }: { on: boolean | undefined; size?: number }) => (
  <Icon name={on ? 'ticked' : 'unticked'} size={size} color={on ? colors.accent : colors.faint} />
);

interface CheckboxProps {
  /** `undefined` while the state is unknown: the checkbox is then dimmed and ignores taps. */
  on: boolean | undefined;
  text: string;
  onPress: () => void;
  style?: StyleProp<ViewStyle>;
}

export const Checkbox = ({ on, text, onPress, style }: CheckboxProps) => (
  <Touch role="checkbox" on={on === true} disabled={on === undefined} onPress={onPress} style={[styles.row, style]}>
    <CheckboxIcon on={on} />
    <Text style={styles.text}>{text}</Text>
  </Touch>
);

const styles = StyleSheet.create({
  row: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 10, paddingHorizontal: 4 },
  text: { flexShrink: 1, lineHeight: 21 },
});
