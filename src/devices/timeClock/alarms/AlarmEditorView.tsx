/** What the editor of one alarm shows. */
import { StyleSheet } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/Button';
import { Card, Page } from '../../../widgets/Page';
import { Segments } from '../../../widgets/Segments';
import { Text } from '../../../widgets/Text';
import { Touch } from '../../../widgets/Touch';
import { DateTimePicker } from '../../../widgets/wheels/DateTimePicker';
import { WeekButtons } from '../../../widgets/wheels/WeekButtons';
import { BusyCover } from '../../kit/line/BusyCover';
import { AlarmEditor } from './AlarmEditor';
import { timeText } from './alarms';

const AlarmEditorView = ({ screen }: { screen: AlarmEditor }) => {
  const { state } = screen;
  const time = timeText(screen.time);
  return (
    <Page fixed={<Button text={t('SC100019')} onPress={() => screen.saveDingShi()} />}>
      <Card title={t('SC10003')} style={styles.card}>
        <Segments
          label={t('SC10003')}
          choices={[
            { label: t('SC10004'), value: false },
            { label: t('SC10005'), value: true },
          ]}
          marked={state.repeats}
          onChoice={repeats => (state.repeats = repeats)}
        />
      </Card>
      <Card title={t('SC10006')}>
        <Touch label={`${t('SC10006')} ${time}`} onPress={() => screen.pickTime()} style={styles.card} testID="time">
          <Text style={styles.time}>{time}</Text>
        </Touch>
      </Card>
      {state.repeats ? (
        <Card title={t('SC100010')} style={styles.card}>
          <WeekButtons days={state.days} onToggle={day => screen.changeXingQi(day)} />
        </Card>
      ) : null}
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

const styles = StyleSheet.create({
  card: { paddingVertical: 16 },
  time: { fontSize: 40, fontWeight: '600', fontVariant: ['tabular-nums'], textAlign: 'center' },
});
