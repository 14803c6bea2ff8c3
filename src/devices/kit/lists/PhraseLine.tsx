/** A line on the card of a timer or a program: names with their values, which wrap and go grey when it is switched off. */
import { StyleSheet, View } from 'react-native';

import { Pill } from '../../../widgets/marks/Pill';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { unbroken } from '../../../widgets/wheels/week';

export interface Phrase {
  /** With its colon. */
  label?: string;
  value: string;
  /** Says that it has run. */
  mark?: string;
}

/** `head` is a card's first line. Taps pass through it to the card. */
export const PhraseLine = ({ phrases, on, head }: { phrases: readonly Phrase[]; on: boolean; head?: boolean }) => (
  <View style={styles.line}>
    {phrases.map(({ label, value, mark }, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- two may read alike, and none moves
      <View key={n} style={styles.phrase}>
        {label ? <Text style={phraseStyles.label}>{label}</Text> : null}
        <Text style={[phraseStyles.value, head && (label ? styles.plain : styles.title), !on && phraseStyles.off]}>
          {unbroken(value)}
        </Text>
        {mark ? <Pill text={mark} tone="good" /> : null}
      </View>
    ))}
  </View>
);

/** For what else a card says in the same type. */
export const phraseStyles = StyleSheet.create({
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
