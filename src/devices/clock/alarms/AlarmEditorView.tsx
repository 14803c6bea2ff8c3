/** The form for one alarm. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, Page, Row } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text, TextInput } from '../../../widgets/Text';
import { colors, cardPadding } from '../../../widgets/theme';
import { WheelColumn } from '../../../widgets/wheels/WheelColumn';
import { bellNames, getChongFuStr, alarmLabel } from './alarm';
import { AlarmEditor } from './AlarmEditor';

function AlarmEditorView({ screen }: { screen: AlarmEditor }) {
  const { alarm } = screen.state;
  return (
    <Page>
      <HourMinutesPicker hour={alarm.hour} minute={alarm.minute} onChange={time => screen.changeAlarm(time)} />
      <Card>
        <Row
          label={t('SC10005')}
          value={<Text style={styles.days}>{getChongFuStr(alarm.weekMask)}</Text>}
          onPress={() => screen.openDayPicker()}
        />
        <Row
          label={t('WEATHER标签')}
          value={
            <TextInput
              selectTextOnFocus
              aria-label={t('WEATHER标签')}
              placeholder={t('SHOUSHI闹钟')}
              value={alarmLabel(alarm)}
              onChangeText={label => screen.changeAlarm({ label })}
              returnKeyType="done"
              style={styles.label}
            />
          }
        />
        <Row label={t('WEATHER铃声')} value={bellNames()[alarm.bell] ?? ''} onPress={() => screen.openBellPicker()} />
        <Row label={t('WEATHER响铃次数')} last />
        <View style={styles.rings}>
          <SegmentedControl
            label={t('WEATHER响铃次数')}
            choices={[t('WEATHER只提醒1次'), t('WEATHER懒床模式')].map((label, value) => ({ label, value }))}
            selected={alarm.rings}
            onChoice={rings => screen.changeAlarm({ rings })}
          />
        </View>
      </Card>
    </Page>
  );
}

interface Time {
  hour: number;
  minute: number;
}

const HourMinutesPicker = ({ hour, minute, onChange }: Time & { onChange: (time: Partial<Time>) => void }) => (
  <Card style={styles.wheels}>
    <WheelColumn
      label={t('SC100050')}
      rows={5}
      last={23}
      value={hour}
      onChange={newHour => onChange({ hour: newHour })}
    />
    <WheelColumn
      label={t('SC100051')}
      rows={5}
      last={59}
      value={minute}
      onChange={newMinute => onChange({ minute: newMinute })}
    />
  </Card>
);

export default createScreen(AlarmEditor, AlarmEditorView);

const styles = StyleSheet.create({
  wheels: { flexDirection: 'row', gap: 8, paddingVertical: 8 },
  days: { maxWidth: '70%', color: colors.quiet, textAlign: 'right' },
  label: { flex: 3, minWidth: 0, height: 48, color: colors.quiet, textAlign: 'right' },
  rings: { paddingBottom: cardPadding },
});
