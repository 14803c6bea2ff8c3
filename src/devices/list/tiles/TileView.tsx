/** The tile of a device. The frame is the same for all devices, and `createTile` defines the content. */
// oxlint-disable react/no-array-index-key -- the elements of a tile keep their order, only their values change
import { observer } from 'mobx-react-lite';
import { Component, memo, type ReactNode, useCallback, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

import { observableState } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { rollBackIfLost } from '../../../shell/links/optimisticUpdates';
import { usePageSize } from '../../../widgets/usePageSize';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { isTapForOldValue, applyReport, setOptimistically } from '../../kit/link/setOptimistically';
import type { DeviceRecord } from '../../record';
import type { DeviceList } from '../DeviceList';
import { type DeviceState, liveDevices } from '../liveDevices';
import { type Control, type Tile, createTile } from './tiles';
import { ChipView, TileContent, OfflineIcon, getSpokenTexts } from './TileContent';
import { TileControl } from './TileControl';

export const tileHeight = 120;
export const wideTileHeight = 150;

interface TileProps {
  record: DeviceRecord;
  screen: DeviceList;
}

/** Renders again only when the state of its own device has changed. */
export const TileView = memo(function TileView({ record, screen }: TileProps) {
  const mac = record.macAddress;
  const watch = useCallback((redraw: () => void) => liveDevices.watch(mac, redraw), [mac]);
  const deviceState = useSyncExternalStore(watch, () => liveDevices.getState(mac));
  return (
    <TileErrorBoundary key={mac} deviceState={deviceState} record={record} screen={screen}>
      <LiveTile deviceState={deviceState} record={record} screen={screen} />
    </TileErrorBoundary>
  );
});

/**
 * Devices may report anything. A tile that can't be rendered only shows its name and a warning icon until the next
 * report.
 */
class TileErrorBoundary extends Component<
  TileProps & { deviceState: DeviceState; children: ReactNode },
  { hasError: boolean; deviceState?: DeviceState }
> {
  override state: { hasError: boolean; deviceState?: DeviceState } = { hasError: false };
  static getDerivedStateFromError = () => ({ hasError: true });
  static getDerivedStateFromProps = (
    { deviceState }: { deviceState: DeviceState },
    state: { deviceState?: DeviceState },
  ) => (deviceState === state.deviceState ? null : { deviceState, hasError: false });
  override render() {
    const { children, record, screen } = this.props;
    if (!this.state.hasError) return children;
    const emptyContent = { chips: [], readings: [], lines: [], channels: [], tools: [] };
    return (
      <TileFrame
        tile={{ ...emptyContent, online: true, name: record.nickName, icon: 'warning' }}
        record={record}
        screen={screen}
      />
    );
  }
}

/**
 * Returns a function that sends a command, but ignores further taps while the command waits for the connection. For
 * buttons that don't change before the device reports, so that users often tap again.
 */
function createRepeatGuard(): (send: () => void) => void {
  let isWaiting = false;
  const setWaiting = (waits: boolean) => void (isWaiting = waits);
  return send => {
    if (!isWaiting) rollBackIfLost({ send, onLost: () => setWaiting(false), onWaiting: setWaiting });
  };
}

/**
 * After a tap, the tile's control shows the new state immediately, and rolls it back if the device doesn't confirm it.
 */
const LiveTile = observer(({ deviceState, record, screen }: TileProps & { deviceState: DeviceState }) => {
  const reportedTile = createTile(record, deviceState);
  const currentState = reportedTile?.control?.currentState;
  const [displayed] = useState(() => observableState({ controlState: currentState }));
  useLayoutEffect(() => applyReport(displayed, { controlState: currentState }), [displayed, currentState, deviceState]);
  const tile =
    displayed.controlState === currentState
      ? reportedTile
      : createTile(record, { ...deviceState, chosenState: displayed.controlState });
  const [sendUnlessWaiting] = useState(createRepeatGuard);
  const pressControl = ({ nextState, onTap }: Control) => {
    const sendCommand = () => onTap(screen);
    if (nextState === undefined) sendUnlessWaiting(sendCommand);
    else if (!isTapForOldValue(displayed, 'controlState'))
      setOptimistically(screen, displayed, 'controlState', nextState, sendCommand);
  };
  return tile ? (
    <TileFrame tile={tile} record={record} screen={screen} onControlPress={pressControl} />
  ) : (
    <TilePlaceholder />
  );
});

/** Fills the right half of a row that has only one tile. */
export const TilePlaceholder = () => <View style={styles.noTile} />;

function TileFrame({
  tile,
  record,
  screen,
  onControlPress,
}: TileProps & { tile: Tile; onControlPress?: (control: Control) => void }) {
  const { online, isOnlineUnknown, name, chips, control, tools } = tile;
  const isOffline = !online && !isOnlineUnknown;
  const openDevice = () => screen.openDevice(record);
  const { isNarrow } = usePageSize();
  const usualToolColor = online ? colors.quiet : colors.faint;
  return (
    <View
      testID={`tile-${record.macAddress}`}
      style={[
        styles.card,
        tile.isWide && styles.wide,
        isOffline && styles.offline,
        tile.hasAlarm && styles.alarm,
        tile.background && { backgroundColor: tones[tile.background].backgroundColor },
      ]}
    >
      <Touch label={[name, ...getSpokenTexts(tile)].join(' ')} onPress={openDevice} style={styles.open}>
        <View style={styles.chips}>
          {chips.map((chip, n) => (
            <ChipView key={n} {...chip} />
          ))}
        </View>
        <View style={styles.head}>
          <View style={[styles.bar, online && styles.barOnline]} />
          <Text numberOfLines={1} style={[styles.name, isOffline && styles.nameOffline]}>
            {name}
          </Text>
        </View>
        <View style={[styles.body, control && styles.besideControl, tile.hasOpenButton && styles.aboveFooter]}>
          {isOffline && !tile.lines.length ? <OfflineIcon /> : <TileContent tile={tile} />}
        </View>
      </Touch>
      {control ? (
        <View style={styles.control}>
          <TileControl
            control={control}
            name={name}
            onPress={() => onControlPress?.(control)}
            testID={`toggle-${record.macAddress}`}
          />
        </View>
      ) : null}
      {tools.length ? (
        <View style={[styles.footer, !tile.hasOpenButton && styles.footerEnd]}>
          {tools.map(({ icon, label, tone, onTap }) => (
            <Touch
              key={icon}
              label={`${t(label)} ${name}`}
              onPress={() => onTap(screen)}
              hitSlop={6}
              style={styles.tool}
              testID={`${icon}-${record.macAddress}`}
            >
              <Icon name={icon} size={20} color={tone ? tones[tone].color : usualToolColor} />
            </Touch>
          ))}
          {tile.hasOpenButton ? (
            <Touch
              onPress={openDevice}
              label={`${t('SC1000123')} ${name}`}
              hitSlop={6}
              style={[styles.operate, isNarrow && styles.operateNarrow]}
            >
              <Text style={styles.operateText}>{t('SC1000123')}</Text>
            </Touch>
          ) : null}
        </View>
      ) : null}
    </View>
  );
}

const center = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  card: {
    flex: 1,
    height: tileHeight,
    borderRadius: radius.card,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colors.card,
  },
  // With the border, the placeholder is as wide as a tile.
  noTile: { flex: 1, borderWidth: 1.5, borderColor: 'transparent' },
  wide: { height: wideTileHeight },
  offline: { backgroundColor: '#fafbfc' },
  alarm: { borderColor: '#eda59e' },
  open: { flex: 1, paddingTop: 10, paddingHorizontal: 11, borderRadius: radius.card },
  head: { flexDirection: 'row', alignItems: 'center', gap: 6, height: 20 },
  bar: { width: 3, height: 13, borderRadius: 2, backgroundColor: colors.border },
  barOnline: { backgroundColor: colors.good },
  name: { flex: 1, fontSize: font.small, lineHeight: 20, fontWeight: '600' },
  nameOffline: { color: colors.quiet, fontWeight: '500' },
  // The chips are on the upper edge of the card, so that the name can fill the whole first line.
  chips: { position: 'absolute', top: -9, right: 12, flexDirection: 'row', gap: 4 },
  body: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 6 },
  besideControl: { paddingRight: 56 },
  aboveFooter: { paddingBottom: 36 },
  control: { position: 'absolute', right: 11, bottom: 16 },
  // Taps between the buttons open the device, like all taps on the card.
  footer: {
    position: 'absolute',
    left: 6,
    right: 10,
    bottom: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    pointerEvents: 'box-none',
  },
  footerEnd: { justifyContent: 'flex-end' },
  tool: { width: 32, flexShrink: 1, height: 30, ...center },
  operate: {
    marginLeft: 'auto',
    height: 28,
    paddingHorizontal: 12,
    borderRadius: 14,
    backgroundColor: colors.page,
    ...center,
  },
  operateNarrow: { paddingHorizontal: 8 },
  operateText: { fontSize: font.small, fontWeight: '600', color: colors.quiet },
});
