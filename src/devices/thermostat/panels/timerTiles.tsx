/** The ways to the timers of a thermostat's relay and of its emergency stop. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card, CardHead } from '../../../widgets/Page';
import { colors, space } from '../../../widgets/theme';
import type { Schedules } from '../../kit/schedules/Schedules';
import { loopTile, type Tile, TileGrid, timerTiles } from '../../kit/page/TileGrid';
import type { ThermostatInching } from '../controls/ThermostatInching';
import type { Timers } from '../controls/Timers';

const tilesOf = (channel: Schedules, fourth: Tile) => [...timerTiles(channel), loopTile(channel), fourth];

export const RelayTiles = observer(({ timers, inching }: { timers: Timers; inching: ThermostatInching }) => (
  <View style={styles.tiles}>
    <TileGrid
      tiles={tilesOf(timers.relay, { picture: 'inching', label: t('SC1000249'), onPress: () => inching.open() })}
    />
  </View>
));

export const StopTimerCard = observer(({ timers }: { timers: Timers }) => (
  <Card>
    <CardHead title={t('INDEXWENDU01急停定时器')} />
    <View style={styles.tiles}>
      <TileGrid
        tiles={tilesOf(timers.stop, {
          picture: 'schedule',
          label: timers.scheduleTitle,
          onPress: () => timers.openSchedule(),
        })}
      />
      {/* The schedule is none of the emergency stop's timers. */}
      <View style={styles.divider} />
    </View>
  </Card>
));

const styles = StyleSheet.create({
  tiles: { marginHorizontal: -space, marginTop: -8 },
  divider: { position: 'absolute', left: '74.5%', top: 18, bottom: 18, width: 1, backgroundColor: colors.line },
});
