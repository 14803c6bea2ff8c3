/** One program in its list. A tap beside its buttons and its switch opens the editor. */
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
  /** Nothing while it is being deleted: then it takes no tap. */
  on: boolean | undefined;
  onSwitch: () => void;
  onDelete: () => void;
  onExecute: (() => void) | undefined;
  onOpen: () => void;
}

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
        {/* Beneath the rest and not around it: a screen reader finds no button inside a button. */}
        <Touch
          label={`${t('编辑')} ${title}`.trim()}
          disabled={on === undefined}
          onPress={handlers.onOpen}
          style={StyleSheet.absoluteFill}
          testID="edit"
        />
        <View style={[styles.row, styles.head]}>
          <View style={[styles.fill, styles.untouchable]}>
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
          <View style={[styles.fill, styles.untouchable]}>
            <Line phrases={first ?? []} on={on} />
          </View>
          <View style={[styles.switchLabel, styles.untouchable]}>
            <Text style={labelledValueStyles.label}>{joinTexts(t(switchLabel), '：')}</Text>
          </View>
          <Switch on={on} label={t(switchLabel)} onPress={handlers.onSwitch} />
        </View>
        {others.map(phrases => (
          <Line key={phrases[0]?.[0]} phrases={phrases} on={on} />
        ))}
        {handlers.onExecute ? (
          <View style={[styles.row, styles.foot]}>
            <View style={[styles.summary, styles.untouchable]}>
              {typeof footer === 'string' ? (
                // A comma without a space is no place for a line to break by itself.
                <View style={styles.clauses}>
                  {footer.match(/(?:[^,]|, )+,?/g)?.map((clause, n) => (
                    // oxlint-disable-next-line react/no-array-index-key -- two steps may read alike, and none moves
                    <Text key={n} style={[labelledValueStyles.value, !on && labelledValueStyles.off]}>
                      {clause}
                    </Text>
                  ))}
                </View>
              ) : (
                footer && <Line phrases={[footer]} on={on} />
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

const Line = ({ phrases, on }: { phrases: readonly LabelledText[]; on: boolean | undefined }) => (
  <LabelledValuesLine
    phrases={phrases.map(([label, value]) => ({ label: joinTexts(label, '：'), value }))}
    on={on === true}
  />
);

const styles = StyleSheet.create({
  card: { paddingBottom: 14, gap: 8 },
  untouchable: { pointerEvents: 'none' },
  fill: { flex: 1 },
  row: { flexDirection: 'row', alignItems: 'center', pointerEvents: 'box-none' },
  head: { minHeight: 48, borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: colors.line },
  title: { paddingVertical: 6, fontSize: font.text, fontWeight: '600' },
  switchLabel: { paddingHorizontal: 8 },
  delete: { height: 44, paddingLeft: 12, flexDirection: 'row', alignItems: 'center', gap: 2 },
  // The button makes way before a summary wraps.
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
