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
import { recordStates } from '../../kit/schedules/recordCodes';
import { CommandTiles } from './CommandTiles';
import { DeleteRecordDialog } from './DeleteRecordDialog';
import type { LoopTimes } from './loop';
import { LoopEditor } from './LoopEditor';

const createNumberChoices = (length: number) =>
  Array.from({ length }, (_, value) => ({ label: twoDigits(value), value }));
const numberChoices = { hours: createNumberChoices(100), minutes: createNumberChoices(60) };

/** The inputs for the hours and minutes of one of the loop's times. */
const TimeSpanInputs = observer(({ screen, span }: { screen: LoopEditor; span: keyof LoopTimes }) => (
  <View style={styles.span}>
    {(['hours', 'minutes'] as const).map(part => {
      const unit = t(part === 'hours' ? 'SC100064' : 'SC100065');
      return (
        <View key={part} style={styles.part}>
          <TimeButton
            label={unit}
            value={twoDigits(screen.state[span][part])}
            onPress={() => (screen.state.editedNumber = { span, part })}
            testID={`${span}-${part}`}
          />
          <Text style={styles.unit}>{unit}</Text>
        </View>
      );
    })}
  </View>
));

function LoopEditorView({ screen }: { screen: LoopEditor }) {
  const { state } = screen;
  const { editedNumber, zhouQiSuiHou } = state;
  /** Whether the loop is enabled. */
  const isQiYong = state.status !== recordStates.disabled;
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
        <CommandTiles
          label={t('SC100047')}
          editor={screen}
          selectedId={state.kaiShiZhiXingCommandid}
          onChoice={id => (state.kaiShiZhiXingCommandid = id)}
        />
      </SectionCard>
      <SectionCard
        title={t('SC100052')}
        headerRight={
          <Switch on={zhouQiSuiHou} label={t('SC100052')} onPress={() => screen.setFollowUpEnabled(!zhouQiSuiHou)} />
        }
      >
        {zhouQiSuiHou ? (
          <>
            <CommandTiles
              label={t('SC100052')}
              editor={screen}
              selectedId={state.suiHouZhiXingCommandid}
              onChoice={id => (state.suiHouZhiXingCommandid = id)}
            />
            <Text style={styles.spanTitle}>{t('XUNHUAN到随后执行')}</Text>
            <TimeSpanInputs screen={screen} span="suiHou" />
          </>
        ) : null}
      </SectionCard>
      <SectionCard title={t(zhouQiSuiHou ? 'XUNHUAN到下次开始' : 'XUNHUAN重复间隔')}>
        <TimeSpanInputs screen={screen} span="zhouQi" />
      </SectionCard>
      <SectionCard
        title={t('SC100053')}
        headerRight={<Switch on={isQiYong} label={t('SC100053')} onPress={() => screen.setEnabled(!isQiYong)} />}
      />
      <ChoiceDialog
        visible={editedNumber !== undefined}
        title={t('SC100054')}
        choices={editedNumber ? numberChoices[editedNumber.part] : []}
        selected={editedNumber && state[editedNumber.span][editedNumber.part]}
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
  spanTitle: { fontWeight: '600' },
  unit: { color: colors.quiet },
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});

export default createScreen(LoopEditor, LoopEditorView);
