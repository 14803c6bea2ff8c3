/** What the editor of one alarm shows. */
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { BusyCover } from '../../kit/line/BusyCover';
import { Repeatability, Section, TimeBox, Week } from '../../kit/page/editorCards';
import { AlarmEditor } from './AlarmEditor';
import { timeText } from './alarms';

const AlarmEditorView = ({ screen }: { screen: AlarmEditor }) => {
  const { state } = screen;
  return (
    <Page fixed={<Button text={t('SC100019')} onPress={() => screen.saveDingShi()} />}>
      <Repeatability once={!state.repeats} onChoice={once => (state.repeats = !once)} />
      <Section title={t('SC10006')}>
        <TimeBox label={t('SC10006')} value={timeText(screen.time)} onPress={() => screen.pickTime()} testID="time" />
      </Section>
      {state.repeats ? <Week days={state.days} onToggle={day => screen.changeXingQi(day)} /> : null}
      {state.picking ? (
        <DateTimePicker
          show
          mode="time"
          value={state.picking}
          onChange={instant => screen.picked(instant)}
          closeEvent={() => screen.picked()}
        />
      ) : null}
      <BusyCover busy={screen.busy} firm />
    </Page>
  );
};

export default asScreen(AlarmEditor, AlarmEditorView);
