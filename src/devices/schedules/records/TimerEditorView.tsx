/** The view of `TimerEditor`. */
import { createScreen } from '../../../navigation/createScreen';
import { DateUtils } from '../../../shell/dates';
import { globals } from '../../../shell/globals';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { RepeatCard, SectionCard, TimeButton, WeekdaysCard } from '../../kit/page/editorCards';
import { recordTypes } from '../../kit/schedules/recordCodes';
import { CommandTiles } from './CommandTiles';
import { parseWeekdays } from './record';
import { TimerEditor } from './TimerEditor';

function TimerEditorView({ screen }: { screen: TimerEditor }) {
  const { state, isOnce } = screen;
  const time = DateUtils.formatDate(screen.shownTime, isOnce ? 'yyyy-MM-dd hh:mm' : 'HH:mm');
  return (
    <Page footer={<Button text={t(screen.isNew ? 'SC100019' : 'SC100020')} onPress={() => screen.saveDingShi()} />}>
      <RepeatCard isOnce={isOnce} onChoice={once => screen.changeType(once ? recordTypes.once : recordTypes.weekly)} />
      <SectionCard title={t('SC10006')}>
        <TimeButton label={t('SC10006')} value={time} onPress={() => screen.openPicker()} testID="time" />
      </SectionCard>
      {isOnce ? null : <WeekdaysCard days={parseWeekdays(state.xingQi)} onToggle={day => screen.changeXingQi(day)} />}
      <SectionCard title={t('SC100018')}>
        <CommandTiles
          label={t('SC100018')}
          editor={screen}
          selectedId={state.zhiXingCommandBusinessid}
          onChoice={id => (state.zhiXingCommandBusinessid = id)}
        />
      </SectionCard>
      <DateTimePicker
        show={state.picker !== undefined}
        mode={state.picker ?? 'time'}
        value={screen.shownTime}
        locale={globals.curYuYan}
        onChange={date => screen.onDateTimePicked(date)}
        closeEvent={() => (state.picker = undefined)}
      />
    </Page>
  );
}

export default createScreen(TimerEditor, TimerEditorView);
