/** The page on which a timer is added or changed. */
import { asScreen } from '../../../navigation/asScreen';
import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { Repeatability, Section, TimeBox, Week } from '../../kit/page/editorCards';
import { CommandTiles } from './CommandTiles';
import { daysOf, pickerWords, timeOrNow } from './record';
import { TimerEditor } from './TimerEditor';

function TimerEditorView({ screen }: { screen: TimerEditor }) {
  const { state, isOnce } = screen;
  const time = isOnce
    ? DateUtils.formatDate(state.zhiXingTime, 'yyyy-MM-dd hh:mm')
    : DateUtils.formatDate(state.kaiShiTime, 'HH:mm');
  return (
    <Page fixed={<Button text={t(screen.isNew ? 'SC100019' : 'SC100020')} onPress={() => screen.saveDingShi()} />}>
      <Repeatability once={isOnce} onChoice={once => screen.changeType(once ? '0' : '1')} />
      <Section title={t('SC10006')}>
        <TimeBox label={t('SC10006')} value={time} onPress={() => screen.pickTime()} testID="time" />
      </Section>
      {isOnce ? null : <Week days={daysOf(state.xingQi)} onToggle={day => screen.changeXingQi(day)} />}
      <Section title={t('SC100018')}>
        <CommandTiles
          label={t('SC100018')}
          editor={screen}
          chosen={state.zhiXingCommandBusinessid}
          onChoice={id => (state.zhiXingCommandBusinessid = id)}
        />
      </Section>
      <DateTimePicker
        show={state.picker !== undefined}
        mode={state.picker ?? 'time'}
        value={timeOrNow()}
        words={pickerWords}
        locale={globals.curYuYan}
        onChange={date => screen.picked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
    </Page>
  );
}

export default asScreen(TimerEditor, TimerEditorView);
