/** The page on which a slot of a schedule is changed. */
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
import { RepeatCard, SectionCard, TimeBox, WeekdaysCard } from '../../kit/page/editorCards';
import { endLabel, slotKinds, startLabel } from './kinds';
import { SlotEditor, type TimeField } from './SlotEditor';
import { font } from '../../../widgets/theme';

const Labelled = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.row}>
    <Text style={styles.label}>{label}</Text>
    {children}
  </View>
);

const Times = observer(({ screen: { state, kind } }: { screen: SlotEditor }) => {
  const box = (label: string, field: TimeField, mode: 'date' | 'time') => (
    <TimeBox
      label={label}
      value={DateUtils.formatDate(state[field], mode === 'date' ? 'yyyy-MM-dd' : 'HH:mm')}
      onPress={() => (state.picker = { field, mode })}
      testID={`${field}-${mode}`}
    />
  );
  const row = (...field: Parameters<typeof box>) => (
    <Labelled label={field[0]}>
      <View style={styles.asWideAsDate}>{box(...field)}</View>
    </Labelled>
  );
  if (kind.hasEnd)
    return (
      <SectionCard title={kind.timeTitle}>
        {row(startLabel, 'kaiShiTime', 'time')}
        {row(endLabel, 'endTime', 'time')}
      </SectionCard>
    );
  if (!state.once) return <SectionCard title={kind.timeTitle}>{box(kind.timeTitle, 'kaiShiTime', 'time')}</SectionCard>;
  return (
    <SectionCard title={kind.timeTitle}>
      {row(`${t('日期')}：`, 'zhiXingTime', 'date')}
      {row(`${t('时间')}：`, 'zhiXingTime', 'time')}
    </SectionCard>
  );
});

const Action = observer(({ screen }: { screen: SlotEditor }) => {
  const { state, kind } = screen;
  return (
    <SectionCard title={kind.actionTitle}>
      {kind.modes ? (
        <Labelled label={`${t('FENDUANWENKONG工作')}：`}>
          <SegmentedControl
            small
            label={t('FENDUANWENKONG工作')}
            choices={kind.modes.map((label, value) => ({ label, value }))}
            selected={state.mode === 0 ? 0 : 1}
            onChoice={mode => (state.mode = mode)}
            disabled={screen.params.isNewVersion}
          />
        </Labelled>
      ) : null}
      {([0, 1] as const).map(input => (
        <Labelled key={input} label={kind.editorLabels[input]}>
          <NumberField
            label={kind.editorLabels[input]}
            unit={kind.unit}
            value={state.copyValue[input]}
            onFocus={() => screen.onInputFocus(input)}
            onChangeText={text => screen.onInputChange(input, text)}
            onBlur={() => screen.onInputBlur(input)}
            testID={`value-${input}`}
          />
        </Labelled>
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
      <Times screen={screen} />
      {state.once ? null : <WeekdaysCard days={state.days} onToggle={day => screen.changeXingQi(day)} />}
      <Action screen={screen} />
      <DateTimePicker
        show={picker !== undefined}
        mode={picker?.mode ?? 'time'}
        value={state[picker?.field ?? 'kaiShiTime']}
        locale={globals.curYuYan}
        onChange={date => screen.onPicked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
      <WaitModal modalShow={state.waitModalShow} onClose={() => (state.waitModalShow = false)} />
    </Page>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  asWideAsDate: { minWidth: 126 },
});

export default createScreenVariants(SlotEditor, SlotEditorView, slotKinds);
