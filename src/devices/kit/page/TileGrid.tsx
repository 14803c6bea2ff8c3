/** Tiles on a device's screen, mostly to open its timers, log or shares. Each has an icon, a badge and a label. */
import { StyleSheet, View } from 'react-native';

import type { Screen } from '../../../navigation/Screen';
import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Card, Row } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { DeviceParams } from '../../record';
import type { DeviceBinding } from '../binding/DeviceBinding';
import type { Schedules } from '../schedules/Schedules';

export interface Tile {
  icon: IconName;
  label: string;
  /** A line below the label. */
  detail?: string;
  /** Screen readers say this before the label. Needed if the label only names a state, such as "On". */
  accessibilityPrefix?: string;
  /** A number on the icon. Hidden if it is 0 or empty. */
  badge?: number | '';
  /** The tile is a switch. Its icon is red and pulses while `on` is true. */
  isSwitch?: true;
  /** For a switch: `undefined` until the device reports it. */
  on?: boolean;
  onPress: () => void;
}

/** Empty if the device is shared with this user, because only the owner can share it. */
export const createShareTiles = (binding: DeviceBinding): Tile[] =>
  binding.isShare
    ? []
    : [
        {
          icon: 'share',
          label: t('SC100084'),
          badge: binding.state.fenXiangRenShu,
          onPress: () => binding.openShareList(),
        },
      ];

export const createTimerTiles = (schedules: Schedules): Tile[] => [
  {
    icon: 'clock',
    label: t('SC100085'),
    badge: schedules.state.dingShiQiGeShu,
    onPress: () => schedules.openTimers(),
  },
  {
    icon: 'timer',
    label: t('SC100086'),
    badge: schedules.state.yanShiGeShu,
    onPress: () => schedules.openDelays(),
  },
];

export const createLoopTile = (schedules: Schedules): Tile => ({
  icon: 'loop',
  label: t('SC100088'),
  badge: schedules.state.xunHuanGeShu,
  onPress: () => void schedules.openLoop(),
});

export const createLogTile = ({ navigation, params }: Screen<DeviceParams>): Tile => ({
  icon: 'log',
  label: t('SHEBEICAOZUO开关记录'),
  onPress: () =>
    navigation.navigate('SheBeiCaoZuoJiDianQiRiZhiScreen', {
      macAddress: params.shebeiValue?.macAddress,
      title: params.title,
    }),
});

/** A single tile, drawn as a row instead of a grid. */
const TileRow = ({ icon, label, detail, badge, onPress }: Tile) => (
  <Card>
    <Row last iconTile icon={icon} label={label} detail={detail} onPress={onPress} value={badge || undefined} />
  </Card>
);

const Grid = ({ tiles, columns }: { tiles: Tile[]; columns: number }) => (
  <Card style={styles.grid}>
    {tiles.map(({ icon, label, detail, accessibilityPrefix, badge, isSwitch, on, onPress }) => (
      <Touch
        key={label}
        label={[accessibilityPrefix, label, detail, badge].filter(Boolean).join(' ')}
        {...(isSwitch && { role: 'switch', on })}
        onPress={onPress}
        style={[styles.tile, { width: `${100 / columns}%` }]}
      >
        <View style={[styles.iconBox, on && styles.warningIconBox]}>
          {on ? (
            <Pulse>
              <Icon name={icon} size={26} color={colors.bad} />
            </Pulse>
          ) : (
            <Icon name={icon} size={26} color={colors.accent} />
          )}
          {badge ? (
            <View style={styles.badge}>
              <Text style={styles.badgeText}>{badge}</Text>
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

export function TileGrid({ tiles, columns = 4 }: { tiles: Tile[]; columns?: number }) {
  const [firstTile] = tiles;
  const canBeRow = tiles.length === 1 && firstTile && !firstTile.isSwitch;
  return canBeRow ? <TileRow {...firstTile} /> : <Grid tiles={tiles} columns={columns} />;
}

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', paddingHorizontal: 4, paddingVertical: 8 },
  tile: { alignItems: 'center', gap: 6, paddingVertical: 10, paddingHorizontal: 2 },
  iconBox: {
    width: 48,
    height: 48,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  warningIconBox: { backgroundColor: colors.badSoft },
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
  badgeText: { fontSize: font.tiny, lineHeight: 14, fontWeight: '600', color: colors.card },
  detail: { marginTop: 'auto', fontSize: font.small, fontWeight: '600', fontVariant: ['tabular-nums'] },
  label: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
});
