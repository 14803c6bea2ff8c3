/** One timer, delay or slot in its list: what it does and when, its switch, and the way to its editor. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { Switch } from '../../widgets/Field';
import { Card } from '../../widgets/Page';
import { Picture } from '../../widgets/Picture';
import { Pill } from '../../widgets/Pill';
import { Text } from '../../widgets/Text';
import { colors } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import { unbroken } from '../../widgets/wheels/week';

export interface Phrase {
  /** With its colon. */
  label?: string;
  value: string;
  /** Says that it has run. */
  mark?: string;
}

/** The first line stands beside the buttons. */
export type Lines = Phrase[][];

interface EntryCardProps {
  lines: Lines;
  on: boolean;
  onSwitch: () => void;
  onDelete?: () => void;
  onOpen: () => void;
}

export const EntryCard = ({ lines: [first, ...others], on, onSwitch, onDelete, onOpen }: EntryCardProps) => (
  <Card>
    <View style={styles.entry} testID="entry">
      <View style={styles.head}>
        <View style={styles.fill}>{first ? <Line phrases={first} on={on} head /> : null}</View>
        <Switch on={on} label={t('开启')} onPress={onSwitch} />
        <View style={styles.buttons}>
          {onDelete ? (
            <Touch label={t('删除')} onPress={onDelete} style={styles.button}>
              <Picture name="delete" size={22} color={colors.quiet} />
            </Touch>
          ) : null}
          <Touch label={t('编辑')} onPress={onOpen} style={styles.button}>
            <Picture name="forward" size={24} color={colors.quiet} />
          </Touch>
        </View>
      </View>
      {others.map(phrases => (
        <Line key={phrases[0]?.label} phrases={phrases} on={on} />
      ))}
    </View>
  </Card>
);

const Line = ({ phrases, on, head }: { phrases: Phrase[]; on: boolean; head?: boolean }) => (
  <View style={styles.line}>
    {phrases.map(({ label, value, mark }) => (
      <View key={label ?? value} style={styles.phrase}>
        {label ? <Text style={styles.label}>{label}</Text> : null}
        <Text style={[styles.value, head && (label ? styles.plain : styles.title), !on && styles.off]}>
          {unbroken(value)}
        </Text>
        {mark ? <Pill text={mark} tone="green" /> : null}
      </View>
    ))}
  </View>
);

const styles = StyleSheet.create({
  entry: { paddingTop: 4, paddingBottom: 14, gap: 6 },
  head: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 6 },
  fill: { flex: 1, paddingVertical: 6 },
  buttons: { flexDirection: 'row', marginRight: -12 },
  button: { width: 40, height: 44, alignItems: 'center', justifyContent: 'center' },
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 14, rowGap: 6 },
  phrase: { maxWidth: '100%', flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 4 },
  label: { fontSize: 14, color: colors.quiet },
  value: { flexShrink: 1, fontWeight: '600', color: colors.accentDeep, fontVariant: ['tabular-nums'] },
  title: { fontSize: 16, color: colors.text },
  plain: { color: colors.text },
  off: { color: colors.quiet },
});
