/** The view of `SlotEditor`. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { NumberField } from '../../../widgets/entry/NumberField';
import { WaitModal } from '../../../widgets/overlay/dialogs';
import { Page } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { RepeatCard, SectionCard, TimeButton, WeekdaysCard } from '../../kit/page/editorCards';
import { endLabel, slotKinds, startLabel } from './slotKinds';
import { SlotEditor, type TimeField } from './SlotEditor';
import { font } from '../../../widgets/theme';

const LabelledRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.row}>
    <Text style={styles.label}>{label}</Text>
    {children}
  </View>
);

/** The card with the times of the slot. */
const TimesCard = observer(({ screen }: { screen: SlotEditor }) => {
  const { state, kind } = screen;
  const renderTimeBox = (label: string, field: TimeField, mode: 'date' | 'time') => (
    <TimeButton
      label={label}
      value={DateUtils.formatDate(screen.getShownTime(field), mode === 'date' ? 'yyyy-MM-dd' : 'HH:mm')}
      onPress={() => (state.picker = { field, mode })}
      testID={`${field}-${mode}`}
    />
  );
  const renderLabelledTimeBox = (label: string, field: TimeField, mode: 'date' | 'time') => (
    <LabelledRow label={label}>
      <View style={styles.dateWidth}>{renderTimeBox(label, field, mode)}</View>
    </LabelledRow>
  );
  if (kind.hasEnd)
    return (
      <SectionCard title={kind.timeTitle}>
        {renderLabelledTimeBox(startLabel, 'kaiShiTime', 'time')}
        {renderLabelledTimeBox(endLabel, 'endTime', 'time')}
      </SectionCard>
    );
  if (!state.once)
    return <SectionCard title={kind.timeTitle}>{renderTimeBox(kind.timeTitle, 'kaiShiTime', 'time')}</SectionCard>;
  return (
    <SectionCard title={kind.timeTitle}>
      {renderLabelledTimeBox(`${t('日期')}：`, 'zhiXingTime', 'date')}
      {renderLabelledTimeBox(`${t('时间')}：`, 'zhiXingTime', 'time')}
    </SectionCard>
  );
});

/** The card with the mode and the two control values. */
const ActionCard = observer(({ screen }: { screen: SlotEditor }) => {
  const { state, kind } = screen;
  return (
    <SectionCard title={kind.actionTitle}>
      {kind.modeNames ? (
        <LabelledRow label={`${t('FENDUANWENKONG工作')}：`}>
          <SegmentedControl
            small
            label={t('FENDUANWENKONG工作')}
            choices={kind.modeNames.map((label, value) => ({ label, value }))}
            selected={state.mode === 0 ? 0 : 1}
            onChoice={mode => (state.mode = mode)}
            disabled={screen.params.isNewVersion}
          />
        </LabelledRow>
      ) : null}
      {([0, 1] as const).map(input => (
        <LabelledRow key={input} label={kind.editorLabels[input]}>
          <NumberField
            label={kind.editorLabels[input]}
            unit={kind.unit}
            value={state.copyValue[input]}
            onFocus={() => screen.onInputFocus(input)}
            onChangeText={text => screen.onInputChange(input, text)}
            onBlur={() => screen.onInputBlur(input)}
            testID={`value-${input}`}
          />
        </LabelledRow>
      ))}
    </SectionCard>
  );
});

function SlotEditorView({ screen }: { screen: SlotEditor }) {
  const { state } = screen;
  const { picker } = state;
  return (
    <Page footer={state.keyBoardShow ? null : <Button text={t('SC100020')} onPress={() => screen.blurInput()} />}>
      <RepeatCard isOnce={state.once} onChoice={once => screen.changeType(once)} />
      <TimesCard screen={screen} />
      {state.once ? null : <WeekdaysCard days={state.days} onToggle={day => screen.changeXingQi(day)} />}
      <ActionCard screen={screen} />
      <DateTimePicker
        show={picker !== undefined}
        mode={picker?.mode ?? 'time'}
        value={screen.getShownTime(picker?.field ?? 'kaiShiTime')}
        locale={globals.curYuYan}
        onChange={date => screen.onDateTimePicked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
      <WaitModal modalShow={state.waitModalShow} onClose={() => (state.waitModalShow = false)} />
    </Page>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  dateWidth: { minWidth: 126 },
});

export default createScreenVariants(SlotEditor, SlotEditorView, slotKinds);
