/** The page on which a loop is set up. */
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
import { SectionCard, TimeBox } from '../../kit/page/editorCards';
import { CommandTiles } from './CommandTiles';
import { DeleteQuestion } from './DeleteQuestion';
import { LoopEditor } from './LoopEditor';
import { pickerButtonTexts, dateOrNow } from './record';

const numberChoices = (length: number) => Array.from({ length }, (_, value) => ({ label: twoDigits(value), value }));
const choices = { hours: numberChoices(100), minutes: numberChoices(60) };

const steps = {
  zhouQi: { title: 'SC100047', command: 'kaiShiZhiXingCommandid', hours: 'SC100064', minutes: 'SC100065' },
  suiHou: { title: 'SC100052', command: 'suiHouZhiXingCommandid', hours: 'SC100050', minutes: 'SC100051' },
} as const;

/** A command, and the span that goes with it. */
const Step = observer(({ screen, span }: { screen: LoopEditor; span: keyof typeof steps }) => {
  const { state } = screen;
  const step = steps[span];
  return (
    <>
      <CommandTiles
        label={t(step.title)}
        editor={screen}
        chosen={state[step.command]}
        onChoice={id => (state[step.command] = id)}
      />
      <View style={styles.span}>
        {(['hours', 'minutes'] as const).map(part => (
          <View key={part} style={styles.part}>
            <TimeBox
              label={t(step[part])}
              value={twoDigits(state[span][part])}
              onPress={() => (state.openChoice = [span, part])}
              testID={`${span}-${part}`}
            />
            <Text style={styles.unit}>{t(step[part])}</Text>
          </View>
        ))}
      </View>
    </>
  );
});

function LoopEditorView({ screen }: { screen: LoopEditor }) {
  const { state } = screen;
  const { openChoice, zhouQiSuiHou } = state;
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
        <TimeBox
          label={t('SC100045')}
          value={DateUtils.formatDate(state.kaiShiTime, 'yyyy-MM-dd HH:mm')}
          onPress={() => (state.picker = 'date')}
          testID="time"
        />
      </SectionCard>
      <SectionCard title={t('SC100047')}>
        <Step screen={screen} span="zhouQi" />
      </SectionCard>
      <SectionCard
        title={t('SC100052')}
        headerRight={
          <Switch on={zhouQiSuiHou} label={t('SC100052')} onPress={() => screen.switchSuiHou(!zhouQiSuiHou)} />
        }
      >
        {zhouQiSuiHou ? <Step screen={screen} span="suiHou" /> : null}
      </SectionCard>
      <SectionCard
        title={t('SC100053')}
        headerRight={
          <Switch on={isQiYong} label={t('SC100053')} onPress={() => (state.status = isQiYong ? '1' : '0')} />
        }
      />
      <ChoiceDialog
        visible={openChoice !== undefined}
        title={t('SC100054')}
        choices={openChoice ? choices[openChoice[1]] : []}
        selected={openChoice && state[openChoice[0]][openChoice[1]]}
        onChoice={number => screen.onNumberChosen(number)}
        onClose={() => (state.openChoice = undefined)}
        closeOnTitlePress
      />
      <DateTimePicker
        show={state.picker !== undefined}
        mode={state.picker ?? 'time'}
        value={dateOrNow()}
        buttonTexts={pickerButtonTexts}
        onChange={date => screen.onPicked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
      <DeleteQuestion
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
