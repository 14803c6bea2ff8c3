/** Radio buttons in a row that wraps. The owner says which is marked, and a tap on that one counts too. */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import type { Choice } from './Segments';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { Touch } from '../Touch';

export interface RadioGroupProps<T> {
  /** What a screen reader calls the group. */
  label: string;
  choices: readonly Choice<T>[];
  value: T | undefined;
  onChange: (value: T) => void;
  style?: StyleProp<ViewStyle>;
}

export const RadioGroup = <T,>({ label, choices, value, onChange, style }: RadioGroupProps<T>) => (
  <View role="radiogroup" aria-label={label} style={[styles.group, style]}>
    {choices.map(choice => (
      <Radio
        key={choice.label}
        label={choice.label}
        checked={choice.value === value}
        onSelect={() => onChange(choice.value)}
      />
    ))}
  </View>
);

const Radio = ({ label, checked, onSelect }: { label: string; checked: boolean; onSelect: () => void }) => (
  <Touch role="radio" on={checked} onPress={onSelect} reach={4} style={styles.radio}>
    <View style={[styles.circle, checked && { borderColor: colors.accent }]}>
      {checked ? <View style={styles.dot} /> : null}
    </View>
    <Text style={[styles.label, checked && { color: colors.accentDeep }]}>{label}</Text>
  </Touch>
);

const size = 14;

const styles = StyleSheet.create({
  group: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 10 },
  radio: { height: 40, flexDirection: 'row', alignItems: 'center', gap: 4 },
  circle: {
    width: size,
    height: size,
    borderRadius: size / 2,
    borderWidth: 1.5,
    borderColor: colors.faint,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dot: { width: size / 2, height: size / 2, borderRadius: size / 4, backgroundColor: colors.accent },
  label: { fontSize: font.small },
});
