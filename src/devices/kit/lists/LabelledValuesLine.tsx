/** A line on the card of a timer or a program: names with their values, which wrap and go grey when it is switched off. */
import { StyleSheet, View } from 'react-native';

import { Pill } from '../../../widgets/marks/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { keepDayNamesWhole } from '../../../widgets/wheels/week';

export interface LabelledValue {
  /** With its colon. */
  label?: string;
  value: string;
  /** Says that it has run. */
  badgeText?: string;
}

/** `head` is a card's first line. Taps pass through it to the card. */
export const LabelledValuesLine = ({
  phrases,
  on,
  head,
}: {
  phrases: readonly LabelledValue[];
  on: boolean;
  head?: boolean;
}) => (
  <View style={styles.line}>
    {phrases.map(({ label, value, badgeText }, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- two may read alike, and none moves
      <View key={n} style={styles.phrase}>
        {label ? <Text style={labelledValueStyles.label}>{label}</Text> : null}
        <Text
          style={[
            labelledValueStyles.value,
            head && (label ? styles.plain : styles.title),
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

/** For what else a card says in the same type. */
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
  phrase: { maxWidth: '100%', flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 4 },
  title: { fontSize: font.text, color: colors.text },
  plain: { color: colors.text },
});
