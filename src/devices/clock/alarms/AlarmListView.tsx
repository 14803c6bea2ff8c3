/** The list of the clock's alarms. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { twoDigits } from '../../../shell/dates';
import { joinTexts } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { type Alarm, getChongFuStr, alarmLabel } from './alarm';
import { AlarmList } from './AlarmList';

const AlarmListView = ({ screen }: { screen: AlarmList }) => (
  <Page>
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      {[...screen.state.rows.entries()].map(([index, alarm]) => (
        <Card key={index}>
          {alarm ? (
            <AlarmRow screen={screen} index={index} alarm={alarm} />
          ) : (
            <Text style={[styles.texts, styles.time, styles.off]}>--:--</Text>
          )}
        </Card>
      ))}
    </WhileOnline>
    <BusyOverlayView busy={screen.link.busy} />
  </Page>
);

function AlarmRow({ screen, index, alarm }: { screen: AlarmList; index: number; alarm: Alarm }) {
  const isEnabled = alarm.enabled === 1;
  const time = `${twoDigits(alarm.hour)}:${twoDigits(alarm.minute)}`;
  const label = alarmLabel(alarm);
  const repeats = alarm.weekMask !== 0;
  return (
    <View style={styles.row} testID="alarm">
      <Touch onPress={() => screen.openEditor(index)} style={[styles.texts, styles.fill]}>
        <Text style={[styles.time, !isEnabled && styles.off]}>{time}</Text>
        <Text style={[styles.details, !isEnabled && styles.off]}>
          {repeats ? joinTexts(label, ' ,', getChongFuStr(alarm.weekMask)) : label}
        </Text>
      </Touch>
      <Switch on={isEnabled} label={time} onPress={() => screen.changeAlarm(index, { enabled: isEnabled ? 0 : 1 })} />
    </View>
  );
}

export default createScreen(AlarmList, AlarmListView);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  fill: { flex: 1 },
  texts: { paddingVertical: 14, gap: 2 },
  time: { fontSize: font.huge, fontWeight: '600', fontVariant: ['tabular-nums'] },
  details: { fontSize: font.small, color: colors.quiet },
  off: { color: colors.quiet },
});
