/** One program in the list. A tap on the card, but not on its buttons or switch, opens the editor. */
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { LabelledValuesLine, labelledValueStyles } from '../../kit/lists/LabelledValuesLine';
import type { CardText, LabelledText } from '../kinds/ProgramKind';

interface ProgramCardProps extends CardText {
  /** Whether the program is switched on. `undefined` while it is being deleted: the card then ignores taps. */
  on: boolean | undefined;
  onSwitch: () => void;
  onDelete: () => void;
  onExecute: (() => void) | undefined;
  onOpen: () => void;
}

/** Splits a text after each comma that has no space after it: "a,b, c" becomes "a," and "b, c". */
const splitIntoClauses = (text: string): readonly string[] => text.match(/(?:[^,]|, )+,?/g) ?? [];

export function ProgramCard({
  title,
  lines: [first, ...others],
  footer,
  switchLabel = 'SHOUSHI开关',
  on,
  ...handlers
}: ProgramCardProps) {
  return (
    <View testID="program">
      <Card style={styles.card}>
        {/* Below the other elements instead of around them, because screen readers can't find a button inside a button. */}
        <Touch
          label={`${t('编辑')} ${title}`.trim()}
          disabled={on === undefined}
          onPress={handlers.onOpen}
          style={StyleSheet.absoluteFill}
          testID="edit"
        />
        <View style={[styles.row, styles.head]}>
          <View style={[styles.fill, styles.ignoresTaps]}>
            <Text numberOfLines={2} style={styles.title}>
              {title}
            </Text>
          </View>
          <Touch disabled={on === undefined} onPress={handlers.onDelete} style={styles.delete}>
            <Icon name="delete" size={18} color={colors.quiet} />
            <Text style={labelledValueStyles.label}>{t('删除')}</Text>
          </Touch>
        </View>
        <View style={styles.row}>
          <View style={[styles.fill, styles.ignoresTaps]}>
            <LabelledTextsLine texts={first ?? []} on={on} />
          </View>
          <View style={[styles.switchLabel, styles.ignoresTaps]}>
            <Text style={labelledValueStyles.label}>{joinTexts(t(switchLabel), '：')}</Text>
          </View>
          <Switch on={on} label={t(switchLabel)} onPress={handlers.onSwitch} />
        </View>
        {others.map(texts => (
          <LabelledTextsLine key={texts[0]?.[0]} texts={texts} on={on} />
        ))}
        {handlers.onExecute ? (
          <View style={[styles.row, styles.foot]}>
            <View style={[styles.summary, styles.ignoresTaps]}>
              {typeof footer === 'string' ? (
                // Each clause is a separate element, because a text doesn't wrap after a comma without a space.
                <View style={styles.clauses}>
                  {splitIntoClauses(footer).map((clause, n) => (
                    // oxlint-disable-next-line react/no-array-index-key -- clauses may be equal, and their order never changes
                    <Text key={n} style={[labelledValueStyles.value, !on && labelledValueStyles.off]}>
                      {clause}
                    </Text>
                  ))}
                </View>
              ) : (
                footer && <LabelledTextsLine texts={[footer]} on={on} />
              )}
            </View>
            <Touch disabled={on === undefined} onPress={handlers.onExecute} hitSlop={6} style={styles.execute}>
              <Icon name="play" size={18} color={colors.accentDeep} />
              <Text style={labelledValueStyles.value}>{t('DIANYUANAI立即执行')}</Text>
            </Touch>
          </View>
        ) : null}
      </Card>
    </View>
  );
}

const LabelledTextsLine = ({ texts, on }: { texts: readonly LabelledText[]; on: boolean | undefined }) => (
  <LabelledValuesLine
    values={texts.map(([label, value]) => ({ label: joinTexts(label, '：'), value }))}
    on={on === true}
  />
);

const styles = StyleSheet.create({
  card: { paddingBottom: 14, gap: 8 },
  ignoresTaps: { pointerEvents: 'none' },
  fill: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', pointerEvents: 'box-none' },
  head: { minHeight: 48, borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: colors.line },
  title: { paddingVertical: 6, fontSize: font.text, fontWeight: '600' },
  switchLabel: { paddingHorizontal: 8 },
  delete: { height: 44, paddingLeft: 12, flexDirection: 'row', alignItems: 'center', gap: 2 },
  // If there isn't enough space, the button moves to the next line before the summary wraps.
  foot: { flexWrap: 'wrap', justifyContent: 'flex-end', gap: 8 },
  clauses: { flexDirection: 'row', flexWrap: 'wrap' },
  summary: { flexGrow: 1, maxWidth: '100%' },
  execute: {
    height: 34,
    paddingLeft: 10,
    paddingRight: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    borderRadius: 17,
    backgroundColor: colors.accentSoft,
  },
});
