/** The ways from a device's page to what belongs to it: a picture, a count, a name. */
import { StyleSheet, View } from 'react-native';

import type { Screen } from '../../../navigation/Screen';
import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Card, Row } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { DeviceParams } from '../../record';
import type { DeviceBinding } from '../binding/DeviceBinding';
import type { Schedules } from '../schedules/Schedules';

export interface Tile {
  picture: PictureName;
  label: string;
  /** A line below the label. */
  detail?: string;
  /** For screen readers, where the label only says how something stands. */
  about?: string;
  /** Shown unless it is 0 or empty. */
  badge?: number | '';
  /** It switches something: its picture warns while that is `on`. Until somebody knows, it is pale, and no tap counts. */
  isSwitch?: true;
  on?: boolean;
  onPress: () => void;
}

/** A device that somebody shares with this user has no such tile. */
export const shareTile = (binding: DeviceBinding): Tile[] =>
  binding.isShare
    ? []
    : [
        {
          picture: 'share',
          label: t('SC100084'),
          badge: binding.state.fenXiangRenShu,
          onPress: () => binding.openShares(),
        },
      ];

export const timerTiles = (schedules: Schedules): Tile[] => [
  {
    picture: 'clock',
    label: t('SC100085'),
    badge: schedules.state.dingShiQiGeShu,
    onPress: () => schedules.openTimers(),
  },
  {
    picture: 'timer',
    label: t('SC100086'),
    badge: schedules.state.yanShiGeShu,
    onPress: () => schedules.openDelays(),
  },
];

export const loopTile = (schedules: Schedules): Tile => ({
  picture: 'loop',
  label: t('SC100088'),
  badge: schedules.state.xunHuanGeShu,
  onPress: () => void schedules.openLoop(),
});

export const logTile = ({ place, params }: Screen<DeviceParams>): Tile => ({
  picture: 'log',
  label: t('SHEBEICAOZUO开关记录'),
  onPress: () =>
    place.navigate('SheBeiCaoZuoJiDianQiRiZhiScreen', {
      macAddress: params.shebeiValue?.macAddress,
      title: params.title,
    }),
});

/** A lone tile would be lost in its grid. */
const TileRow = ({ picture, label, detail, badge, onPress }: Tile) => (
  <Card>
    <Row last tile {...{ picture, label, detail, onPress }} value={badge || undefined} />
  </Card>
);

const Grid = ({ tiles, columns }: { tiles: Tile[]; columns: number }) => (
  <Card style={styles.grid}>
    {tiles.map(({ picture, label, detail, about, badge, isSwitch, on, onPress }) => (
      <Touch
        key={label}
        label={[about, label, detail, badge].filter(Boolean).join(' ')}
        {...(isSwitch && { role: 'switch', on: on === true, disabled: on === undefined })}
        onPress={onPress}
        style={[styles.tile, { width: `${100 / columns}%` }]}
      >
        <View style={[styles.picture, on && styles.warning]}>
          {on ? (
            <Pulse>
              <Picture name={picture} size={26} color={colors.bad} />
            </Pulse>
          ) : (
            <Picture name={picture} size={26} color={colors.accent} />
          )}
          {badge ? (
            <View style={styles.badge}>
              <Text style={styles.count}>{badge}</Text>
            </View>
          ) : null}
        </View>
        <Text numberOfLines={2} style={styles.label}>
          {label}
        </Text>
        {detail ? <Text style={styles.detail}>{detail}</Text> : null}
      </Touch>
    ))}
  </Card>
);

export const TileGrid = ({ tiles, columns = 4 }: { tiles: Tile[]; columns?: number }) =>
  tiles.length === 1 && !tiles[0]!.isSwitch ? <TileRow {...tiles[0]!} /> : <Grid {...{ tiles, columns }} />;

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', paddingHorizontal: 4, paddingVertical: 8 },
  tile: { alignItems: 'center', gap: 6, paddingVertical: 10, paddingHorizontal: 2 },
  picture: {
    width: 48,
    height: 48,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  warning: { backgroundColor: colors.badSoft },
  badge: {
    position: 'absolute',
    top: -5,
    right: -7,
    minWidth: 20,
    height: 20,
    borderRadius: 10,
    paddingHorizontal: 5,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.bad,
    borderWidth: 2,
    borderColor: colors.card,
  },
  count: { fontSize: font.tiny, lineHeight: 14, fontWeight: '600', color: colors.card },
  detail: { marginTop: 'auto', fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  label: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
});
