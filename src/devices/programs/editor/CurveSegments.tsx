/** The segments of a curve in the editor. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { NumberField } from '../../../widgets/entry/NumberField';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { decimalTextFilter } from '../../kit/entry/numberText';
import { NumberDraftField } from '../numbers/NumberDraftField';
import { type CurveDraft, maxSegments, type SegmentDraft } from './CurveDraft';
import type { ProgramEditor } from './ProgramEditor';

export const CurveSegments = observer(({ screen, curve }: { screen: ProgramEditor; curve: CurveDraft }) => (
  <>
    {curve.state.segments.map((segment, n) => (
      <SegmentCard
        key={segment.key}
        screen={screen}
        segment={segment}
        title={keepChinese(`第${n + 1}段`)}
        onRemove={() => curve.removeSegment(segment)}
      />
    ))}
    {curve.isFull ? null : (
      <Button
        text={`${t('WENDUAI新增曲线')} (${curve.state.segments.length}/${maxSegments})`}
        icon="add"
        tone="quiet"
        onPress={() => curve.addSegment()}
      />
    )}
  </>
));

interface DurationFieldProps {
  label: string;
  maxLength: number;
  value: number;
  onEdit: (value: number) => void;
}

/** Shows 0 as an empty field with a placeholder, because an empty field means 0. */
const DurationField = ({ value, onEdit, ...field }: DurationFieldProps) => (
  <NumberField
    {...field}
    placeholder="00"
    value={value ? String(value) : ''}
    onChangeText={text => onEdit(Number(decimalTextFilter(text, { decimals: 0 })))}
    style={styles.field}
  />
);

interface SegmentCardProps {
  screen: ProgramEditor;
  segment: SegmentDraft;
  title: string;
  onRemove: () => void;
}

const SegmentCard = observer(({ screen: { editing, units }, segment, title, onRemove }: SegmentCardProps) => {
  const change = joinTexts(units.pickLabelByUnit('SC1000233', 'SC1000250'), t('WENDUAI变化'));
  return (
    <View role="group" aria-label={title} style={styles.segment}>
      <View style={styles.group}>
        <Text style={styles.title}>{title}</Text>
        <Touch label={t('删除')} onPress={onRemove} hitSlop={12}>
          <Icon name="close" size={20} color={colors.quiet} />
        </Touch>
      </View>
      <View style={styles.line}>
        <View style={styles.group}>
          <Text style={styles.text}>{t('ALISLSINDEX每')}</Text>
          <NumberDraftField label={t('ALISLSINDEX每')} draft={segment.period} editing={editing} style={styles.field} />
          <Text style={styles.text}>{t('SC100051')}，</Text>
        </View>
        <View style={styles.group}>
          <Text style={styles.text}>{change}</Text>
          <NumberDraftField label={change} draft={segment.change} editing={editing} style={styles.field} />
          <Text style={styles.text}>{units.unitSymbol}</Text>
        </View>
      </View>
      <View style={styles.line}>
        <Text style={styles.text}>{t('WENDUAI工作时长')}：</Text>
        <View style={styles.group}>
          <DurationField
            label={t('SC100050')}
            maxLength={4}
            value={segment.hours}
            onEdit={hours => segment.setHours(hours)}
          />
          <Text style={styles.text}>{t('SC100050')}</Text>
          <DurationField
            label={t('SC100051')}
            maxLength={2}
            value={segment.minutes}
            onEdit={minutes => segment.setMinutes(minutes)}
          />
          <Text style={styles.text}>{t('SC100051')}</Text>
        </View>
      </View>
    </View>
  );
});

const styles = StyleSheet.create({
  segment: { padding: 12, gap: 10, borderRadius: radius.field, borderWidth: 1, borderColor: colors.line },
  title: { flex: 1, fontWeight: '600', color: colors.accentDeep },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', rowGap: 8 },
  group: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  text: { fontSize: font.small },
  field: { minWidth: 0, width: 58, paddingHorizontal: 6 },
});
