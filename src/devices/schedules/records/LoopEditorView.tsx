/** The view of `LoopEditor`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { DateUtils, twoDigits } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Switch } from '../../../widgets/entry/Switch';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { SectionCard, TimeButton } from '../../kit/page/editorCards';
import { CommandTiles } from './CommandTiles';
import { DeleteRecordDialog } from './DeleteRecordDialog';
import { LoopEditor } from './LoopEditor';

const createNumberChoices = (length: number) =>
  Array.from({ length }, (_, value) => ({ label: twoDigits(value), value }));
const numberChoices = { hours: createNumberChoices(100), minutes: createNumberChoices(60) };

/** The texts of the start step and the follow-up step, and the field with the command. */
const loopSteps = {
  zhouQi: { title: 'SC100047', command: 'kaiShiZhiXingCommandid', hours: 'SC100064', minutes: 'SC100065' },
  suiHou: { title: 'SC100052', command: 'suiHouZhiXingCommandid', hours: 'SC100050', minutes: 'SC100051' },
} as const;

/** The inputs for a step: its command, hours and minutes. */
const LoopStep = observer(({ screen, step }: { screen: LoopEditor; step: keyof typeof loopSteps }) => {
  const { state } = screen;
  const stepFields = loopSteps[step];
  return (
    <>
      <CommandTiles
        label={t(stepFields.title)}
        editor={screen}
        selectedId={state[stepFields.command]}
        onChoice={id => (state[stepFields.command] = id)}
      />
      <View style={styles.span}>
        {(['hours', 'minutes'] as const).map(part => (
          <View key={part} style={styles.part}>
            <TimeButton
              label={t(stepFields[part])}
              value={twoDigits(state[step][part])}
              onPress={() => (state.editedNumber = [step, part])}
              testID={`${step}-${part}`}
            />
            <Text style={styles.unit}>{t(stepFields[part])}</Text>
          </View>
        ))}
      </View>
    </>
  );
});

function LoopEditorView({ screen }: { screen: LoopEditor }) {
  const { state } = screen;
  const { editedNumber, zhouQiSuiHou } = state;
  /** Whether the loop is enabled. */
  const isQiYong = state.status !== '1';
  return (
    <Page
      footer={
        <View style={styles.buttons}>
          <Button
            text={t('SC100058')}
            tone="delete"
            onPress={() => (state.deleteXunHuanVisable = true)}
            style={styles.button}
          />
          <Button text={t('SC100059')} onPress={() => void screen.saveXunHuan()} style={styles.button} />
        </View>
      }
    >
      <SectionCard title={t('SC100045')}>
        <TimeButton
          label={t('SC100045')}
          value={DateUtils.formatDate(state.kaiShiTime, 'yyyy-MM-dd HH:mm')}
          onPress={() => (state.picker = 'date')}
          testID="time"
        />
      </SectionCard>
      <SectionCard title={t('SC100047')}>
        <LoopStep screen={screen} step="zhouQi" />
      </SectionCard>
      <SectionCard
        title={t('SC100052')}
        headerRight={
          <Switch on={zhouQiSuiHou} label={t('SC100052')} onPress={() => screen.setFollowUpEnabled(!zhouQiSuiHou)} />
        }
      >
        {zhouQiSuiHou ? <LoopStep screen={screen} step="suiHou" /> : null}
      </SectionCard>
      <SectionCard
        title={t('SC100053')}
        headerRight={
          <Switch on={isQiYong} label={t('SC100053')} onPress={() => (state.status = isQiYong ? '1' : '0')} />
        }
      />
      <ChoiceDialog
        visible={editedNumber !== undefined}
        title={t('SC100054')}
        choices={editedNumber ? numberChoices[editedNumber[1]] : []}
        selected={editedNumber && state[editedNumber[0]][editedNumber[1]]}
        onChoice={number => screen.onNumberChosen(number)}
        onClose={() => (state.editedNumber = undefined)}
        closeOnTitlePress
      />
      <DateTimePicker
        show={state.picker !== undefined}
        mode={state.picker ?? 'time'}
        value={state.kaiShiTime}
        onChange={date => screen.onDateTimePicked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
      <DeleteRecordDialog
        visible={state.deleteXunHuanVisable}
        texts={['SC100055', 'SC100056', 'SC100057']}
        onConfirm={() => screen.deleteXunHuan()}
        onClose={() => (state.deleteXunHuanVisable = false)}
      />
    </Page>
  );
}

const styles = StyleSheet.create({
  span: { flexDirection: 'row', justifyContent: 'space-between' },
  part: { width: '48%', flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  unit: { color: colors.quiet },
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});

export default createScreen(LoopEditor, LoopEditorView);
