/** A line on the card of a timer or program. Shows labelled values, in grey if the timer or program is switched off. */
import { StyleSheet, View } from 'react-native';

import { Pill } from '../../../widgets/indicators/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { keepDayNamesWhole } from '../../../widgets/wheels/week';

export interface LabelledValue {
  /** Including the colon. */
  label?: string;
  value: string;
  /** The text of a green badge behind the value. */
  badgeText?: string;
}

/**
 * `isFirstLine` selects the larger style for the first line of a card. The line ignores taps, so that they reach the
 * card.
 */
export const LabelledValuesLine = ({
  values,
  on,
  isFirstLine,
}: {
  values: readonly LabelledValue[];
  on: boolean;
  isFirstLine?: boolean;
}) => (
  <View style={styles.line}>
    {values.map(({ label, value, badgeText }, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- texts may repeat, and the order never changes
      <View key={n} style={styles.labelledValue}>
        {label ? <Text style={labelledValueStyles.label}>{label}</Text> : null}
        <Text
          style={[
            labelledValueStyles.value,
            isFirstLine && (label ? styles.plain : styles.title),
            !on && labelledValueStyles.off,
          ]}
        >
          {keepDayNamesWhole(value)}
        </Text>
        {badgeText ? <Pill text={badgeText} tone="good" /> : null}
      </View>
    ))}
  </View>
);

/** The styles of labels and values, for other texts on the same card. */
export const labelledValueStyles = StyleSheet.create({
  label: { fontSize: font.small, color: colors.quiet },
  value: {
    flexShrink: 1,
    fontSize: font.small,
    fontWeight: '600',
    color: colors.accentDeep,
    fontVariant: ['tabular-nums'],
  },
  off: { color: colors.quiet },
});

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 14, rowGap: 6, pointerEvents: 'none' },
  labelledValue: { maxWidth: '100%', flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 4 },
  title: { fontSize: font.text, color: colors.text },
  plain: { color: colors.text },
});
