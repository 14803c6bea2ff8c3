/** The view of `AlarmList`. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { AlarmList } from './AlarmList';
import { type ClockAlarmRecord, formatRepeat, formatAlarmTime } from './alarms';

function AlarmRow({ list, alarm }: { list: AlarmList; alarm: ClockAlarmRecord }) {
  const [id, time, weekMask, enabled] = alarm;
  const name = `${formatAlarmTime(time)} ${formatRepeat(weekMask)}`;
  return (
    <Card>
      <View style={styles.row} testID={`alarm-${id}`}>
        <Touch label={name} onPress={() => list.openEditor(alarm)} style={styles.words}>
          <Text style={styles.repeat}>{formatRepeat(weekMask)}</Text>
          <Text style={[styles.time, enabled !== 1 && styles.off]}>{formatAlarmTime(time)}</Text>
        </Touch>
        <Switch on={enabled === 1} label={name} onPress={() => list.toggleAlarm(alarm)} />
        <Touch
          label={joinTexts(t('SHEBEICAOZUO修改'), formatAlarmTime(time))}
          onPress={() => list.openEditor(alarm)}
          style={styles.arrow}
        >
          <Icon name="forward" size={20} color={colors.faint} />
        </Touch>
      </View>
    </Card>
  );
}

const AlarmListView = ({ screen }: { screen: AlarmList }) => (
  <Page testID="alarms">
    {screen.state.alarms?.map((alarm, n) => (
      // oxlint-disable-next-line react/no-array-index-key -- clocks may send the same id twice, and rows never move
      <AlarmRow key={n} list={screen} alarm={alarm} />
    ))}
    <ListPlaceholder
      list={screen.state.alarms}
      hasLoadingFailed={screen.listRequest.state.hasLoadingFailed}
      onRetry={() => screen.listRequest.retry()}
      emptyTexts={[t('SC100027')]}
    />
    <BusyOverlayView busy={screen.busy} notDismissible />
  </Page>
);

export default createScreen(AlarmList, AlarmListView);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1, gap: 2, paddingVertical: 14 },
  repeat: { fontSize: font.small, color: colors.quiet },
  time: { fontSize: font.huge, fontWeight: '600', fontVariant: ['tabular-nums'] },
  off: { color: colors.quiet },
  arrow: { width: 40, height: 56, marginRight: -12, alignItems: 'center', justifyContent: 'center' },
});
