/** The view of `AlarmEditor`. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { RepeatCard, SectionCard, TimeButton, WeekdaysCard } from '../../kit/page/editorCards';
import { AlarmEditor } from './AlarmEditor';
import { formatAlarmTime } from './alarms';

const AlarmEditorView = ({ screen }: { screen: AlarmEditor }) => {
  const { state } = screen;
  return (
    <Page footer={<Button text={t('SC100019')} onPress={() => screen.saveDingShi()} />}>
      <RepeatCard isOnce={!state.isRepeating} onChoice={once => (state.isRepeating = !once)} />
      <SectionCard title={t('SC10006')}>
        <TimeButton
          label={t('SC10006')}
          value={formatAlarmTime(state.time)}
          onPress={() => screen.openTimePicker()}
          testID="time"
        />
      </SectionCard>
      {state.isRepeating ? <WeekdaysCard days={state.days} onToggle={day => screen.changeXingQi(day)} /> : null}
      {state.pickerDate ? (
        <DateTimePicker
          show
          mode="time"
          value={state.pickerDate}
          onChange={instant => screen.onTimePicked(instant)}
          closeEvent={() => screen.closeTimePicker()}
        />
      ) : null}
      <BusyOverlayView busy={screen.busy} notDismissible />
    </Page>
  );
};

export default createScreen(AlarmEditor, AlarmEditorView);
