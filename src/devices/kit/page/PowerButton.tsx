/** One of the two buttons that power a controller on and off. It is filled while the device reports its state. */
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

import { chinese } from '../../../shell/i18n';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

interface PowerButtonProps {
  text: string;
  /** What it sends: 1 on, 0 off. */
  value: 0 | 1;
  reported: number;
  onPress: (value: 0 | 1) => void;
  style: StyleProp<ViewStyle>;
}

export function PowerButton({ text, value, reported, onPress, style }: PowerButtonProps) {
  const marked = reported === value;
  const backgroundColor = marked ? (value ? colors.good : colors.bad) : colors.page;
  return (
    <Touch
      role="radio"
      on={marked}
      reach={4}
      onPress={() => onPress(value)}
      style={[styles.button, { backgroundColor }, style]}
    >
      <Text style={[styles.text, marked && styles.marked]}>{text}</Text>
    </Touch>
  );
}

/** Both, sharing the width of their row. */
export const PowerButtons = (button: Pick<PowerButtonProps, 'reported' | 'onPress'>) => (
  <>
    <PowerButton {...button} text={chinese('开机')} value={1} style={styles.half} />
    <PowerButton {...button} text={chinese('关机')} value={0} style={styles.half} />
  </>
);

const styles = StyleSheet.create({
  button: { minWidth: 58, height: 38, alignItems: 'center', justifyContent: 'center', borderRadius: radius.button },
  half: { flex: 1, height: 44 },
  text: { fontWeight: '600', color: colors.quiet },
  marked: { color: colors.card },
});
