/** Tiles that open the timers, delays and loops of a thermostat's relay and emergency stop. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card, CardHeader } from '../../../widgets/Page';
import { colors, cardPadding } from '../../../widgets/theme';
import type { Schedules } from '../../kit/schedules/Schedules';
import { createLoopTile, type Tile, TileGrid, createTimerTiles } from '../../kit/page/TileGrid';
import type { ThermostatInching } from '../controls/ThermostatInching';
import type { Timers } from '../controls/Timers';

const createScheduleTiles = (channel: Schedules, lastTile: Tile) => [
  ...createTimerTiles(channel),
  createLoopTile(channel),
  lastTile,
];

export const RelayTiles = observer(({ timers, inching }: { timers: Timers; inching: ThermostatInching }) => (
  <View style={styles.tiles}>
    <TileGrid
      tiles={createScheduleTiles(timers.relaySchedules, {
        icon: 'inching',
        label: t('SC1000249'),
        onPress: () => inching.open(),
      })}
    />
  </View>
));

export const EmergencyStopTimerCard = observer(({ timers }: { timers: Timers }) => (
  <Card>
    <CardHeader title={t('INDEXWENDU01急停定时器')} />
    <View style={styles.tiles}>
      <TileGrid
        tiles={createScheduleTiles(timers.emergencyStopSchedules, {
          icon: 'schedule',
          label: timers.scheduleTitle,
          onPress: () => timers.openTemperatureSchedule(),
        })}
      />
      {/* Separates the temperature schedule, which doesn't control the emergency stop. */}
      <View style={styles.divider} />
    </View>
  </Card>
));

const styles = StyleSheet.create({
  tiles: { marginHorizontal: -cardPadding, marginTop: -8 },
  divider: { position: 'absolute', left: '74.5%', top: 18, bottom: 18, width: 1, backgroundColor: colors.line },
});
