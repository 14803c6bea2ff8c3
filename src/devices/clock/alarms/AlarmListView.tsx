/** The page of the clock's alarms. */
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { twoDigits } from '../../../shell/dates';
import { joined } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, Page } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyCover } from '../../kit/line/BusyCover';
import { type Alarm, getChongFuStr, labelOf } from './alarm';
import { AlarmList } from './AlarmList';

const AlarmListView = ({ screen }: { screen: AlarmList }) => (
  <Page>
    {[...screen.state.rows.entries()].map(([slot, alarm]) => (
      <Card key={slot}>
        {alarm ? (
          <AlarmRow screen={screen} slot={slot} alarm={alarm} />
        ) : (
          <Text style={[styles.texts, styles.time, styles.off]}>--:--</Text>
        )}
      </Card>
    ))}
    <BusyCover busy={screen.line.busy} />
  </Page>
);

function AlarmRow({ screen, slot, alarm }: { screen: AlarmList; slot: number; alarm: Alarm }) {
  const on = alarm.enabled === 1;
  const time = `${twoDigits(alarm.hour)}:${twoDigits(alarm.minute)}`;
  return (
    <View style={styles.row} testID="alarm">
      <Touch onPress={() => screen.edit(slot)} style={[styles.texts, styles.fill]}>
        <Text style={[styles.time, !on && styles.off]}>{time}</Text>
        <Text style={[styles.about, !on && styles.off]}>
          {alarm.weekMask ? joined(labelOf(alarm), ' ,', getChongFuStr(alarm.weekMask)) : labelOf(alarm)}
        </Text>
      </Touch>
      <Switch on={on} label={time} onPress={() => screen.change(slot, { enabled: on ? 0 : 1 })} />
    </View>
  );
}

export default asScreen(AlarmList, AlarmListView);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  fill: { flex: 1 },
  texts: { paddingVertical: 14, gap: 2 },
  time: { fontSize: font.huge, fontWeight: '600', fontVariant: ['tabular-nums'] },
  about: { fontSize: font.small, color: colors.quiet },
  off: { color: colors.quiet },
});
