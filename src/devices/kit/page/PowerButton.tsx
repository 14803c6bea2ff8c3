/** One of the two buttons that power a controller on and off. The button of the reported state is highlighted. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { t } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

interface PowerButtonProps {
  text: string;
  /** What a tap sends: 1 powers on, 0 powers off. */
  value: 0 | 1;
  reportedValue: number;
  onPress: (value: 0 | 1) => void;
  style: StyleProp<ViewStyle>;
}

export function PowerButton({ text, value, reportedValue, onPress, style }: PowerButtonProps) {
  const isSelected = reportedValue === value;
  const selectedColor = value ? colors.good : colors.bad;
  const backgroundColor = isSelected ? selectedColor : colors.page;
  return (
    <Touch
      role="radio"
      on={isSelected}
      hitSlop={4}
      onPress={() => onPress(value)}
      style={[styles.button, { backgroundColor }, style]}
    >
      <Text style={[styles.text, isSelected && styles.selectedText]}>{text}</Text>
    </Touch>
  );
}

/** The buttons for "on" and "off", each half as wide as the row. */
export const PowerButtons = (props: Pick<PowerButtonProps, 'reportedValue' | 'onPress'>) => (
  <>
    <PowerButton {...props} text={t('开机')} value={1} style={styles.halfWidth} />
    <PowerButton {...props} text={t('关机')} value={0} style={styles.halfWidth} />
  </>
);

const styles = StyleSheet.create({
  button: { minWidth: 58, height: 38, alignItems: 'center', justifyContent: 'center', borderRadius: radius.button },
  halfWidth: { flex: 1, height: 44 },
  text: { fontWeight: '600', color: colors.quiet },
  selectedText: { color: colors.card },
});
