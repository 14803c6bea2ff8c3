/** Draws any tile: the frame that all have, and in it what the model names. */
// oxlint-disable react/no-array-index-key -- a place in a tile stays what it is while its value changes
import { observer } from 'mobx-react-lite';
import { Component, memo, type ReactNode, useCallback, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, View } from 'react-native';

import { watched } from '../../../navigation/Screen';
import { t } from '../../../shell/i18n';
import { useColumn } from '../../../widgets/column';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { hasJustTurned, takeIn, turn } from '../../kit/line/turn';
import type { DeviceRecord } from '../../record';
import type { DeviceList } from '../DeviceList';
import { type Live, live } from '../live';
import { type Control, type Tile, tileOf } from './tiles';
import { ChipView, Content, Offline, wordsOf } from './TileContent';
import { TileControl } from './TileControl';

export const tileHeight = 120;
export const wideTileHeight = 150;

interface TileProps {
  record: DeviceRecord;
  screen: DeviceList;
}

/** Drawn anew when its own device has changed, and only then. */
export const TileView = memo(function TileView({ record, screen }: TileProps) {
  const mac = record.macAddress;
  const watch = useCallback((redraw: () => void) => live.watch(mac, redraw), [mac]);
  const now = useSyncExternalStore(watch, () => live.of(mac));
  return (
    <TileFence key={mac} now={now} record={record} screen={screen}>
      <Drawn now={now} record={record} screen={screen} />
    </TileFence>
  );
});

/** Devices may say anything: what can't be drawn costs one tile its content, until the next report. */
class TileFence extends Component<TileProps & { now: Live; children: ReactNode }, { broken: boolean; now?: Live }> {
  override state: { broken: boolean; now?: Live } = { broken: false };
  static getDerivedStateFromError = () => ({ broken: true });
  static getDerivedStateFromProps = ({ now }: { now: Live }, state: { now?: Live }) =>
    now === state.now ? null : { now, broken: false };
  override render() {
    const { children, record, screen } = this.props;
    if (!this.state.broken) return children;
    const nothing = { chips: [], readings: [], lines: [], channels: [], tools: [] };
    return (
      <Frame
        tile={{ ...nothing, online: true, name: record.nickName, picture: 'warning' }}
        record={record}
        screen={screen}
      />
    );
  }
}

/** A control shows at once what a tap has chosen. */
const Drawn = observer(({ now, record, screen }: TileProps & { now: Live }) => {
  const told = tileOf(record, now);
  const is = told?.control?.is;
  const [shown] = useState(() => watched({ is }));
  useLayoutEffect(() => takeIn(shown, { is }), [shown, is, now]);
  const tile = shown.is === is ? told : tileOf(record, { ...now, turned: shown.is });
  const press = ({ next, tap }: Control) =>
    next === undefined ? tap(screen) : hasJustTurned(shown, 'is') || turn(screen, shown, 'is', next, () => tap(screen));
  return tile ? <Frame tile={tile} record={record} screen={screen} press={press} /> : <NoTile />;
});

/** A place in a row that stays empty. */
export const NoTile = () => <View style={styles.noTile} />;

function Frame({ tile, record, screen, press }: TileProps & { tile: Tile; press?: (control: Control) => void }) {
  const { online, unknown, name, chips, control, tools } = tile;
  const away = !online && !unknown;
  const open = () => screen.openDevice(record);
  const { narrow } = useColumn();
  return (
    <View
      testID={`tile-${record.macAddress}`}
      style={[
        styles.card,
        tile.wide && styles.wide,
        away && styles.offline,
        tile.alarm && styles.alarm,
        tile.ground && { backgroundColor: tones[tile.ground].backgroundColor },
      ]}
    >
      <Touch label={[name, ...wordsOf(tile)].join(' ')} onPress={open} style={styles.open}>
        <View style={styles.chips}>
          {chips.map((chip, n) => (
            <ChipView key={n} {...chip} />
          ))}
        </View>
        <View style={styles.head}>
          <View style={[styles.bar, online && styles.barOnline]} />
          <Text numberOfLines={1} style={[styles.name, away && styles.nameOffline]}>
            {name}
          </Text>
        </View>
        <View style={[styles.body, control && styles.besideControl, tile.footer && styles.aboveFooter]}>
          {away && !tile.lines.length ? <Offline /> : <Content tile={tile} />}
        </View>
      </Touch>
      {control ? (
        <View style={styles.control}>
          <TileControl
            control={control}
            name={name}
            press={() => press?.(control)}
            testID={`toggle-${record.macAddress}`}
          />
        </View>
      ) : null}
      {tools.length ? (
        <View style={[styles.footer, !tile.footer && styles.footerEnd]}>
          {tools.map(({ picture, label, tone, tap }) => (
            <Touch
              key={picture}
              label={`${t(label)} ${name}`}
              onPress={() => tap(screen)}
              reach={6}
              style={styles.tool}
              testID={`${picture}-${record.macAddress}`}
            >
              <Picture
                name={picture}
                size={20}
                color={tone ? tones[tone].color : online ? colors.quiet : colors.faint}
              />
            </Touch>
          ))}
          {tile.footer ? (
            <Touch
              onPress={open}
              label={`${t('SC1000123')} ${name}`}
              reach={6}
              style={[styles.operate, narrow && styles.operateNarrow]}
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
  // As wide as a card with its frame.
  noTile: { flex: 1, borderWidth: 1.5, borderColor: 'transparent' },
  wide: { height: wideTileHeight },
  offline: { backgroundColor: '#fafbfc' },
  alarm: { borderColor: '#eda59e' },
  open: { flex: 1, paddingTop: 10, paddingHorizontal: 11, borderRadius: radius.card },
  head: { flexDirection: 'row', alignItems: 'center', gap: 6, height: 20 },
  bar: { width: 3, height: 13, borderRadius: 2, backgroundColor: colors.rim },
  barOnline: { backgroundColor: colors.good },
  name: { flex: 1, fontSize: font.small, lineHeight: 20, fontWeight: '600' },
  nameOffline: { color: colors.quiet, fontWeight: '500' },
  // On the card's edge: the whole line is the name's.
  chips: { position: 'absolute', top: -9, right: 12, flexDirection: 'row', gap: 4 },
  body: { flex: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 6 },
  besideControl: { paddingRight: 56 },
  aboveFooter: { paddingBottom: 36 },
  control: { position: 'absolute', right: 11, bottom: 16 },
  // Beside its buttons the card below takes the tap.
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
