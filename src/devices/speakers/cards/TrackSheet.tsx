/** The sheet with the tracks of a USB stick. It follows its end as it grows, and draws only the rows near the window. */
import { memo, type ReactNode, useCallback, useRef } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { RefreshIcon } from '../../../widgets/bluetooth/BleIcons';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

interface Listed {
  id: string | undefined;
  name: string;
}

interface TrackListProps<T> {
  tracks: readonly T[];
  playingId: string | undefined;
  /** Shows a spinner below the tracks. */
  loading?: boolean;
  /** The text of the last row, while there is more to ask for. */
  more: string | undefined;
  /** Keep it the same function: rows that are there are then not drawn again. */
  onTrack: (track: T) => void;
  onMore: () => void;
}

export interface TrackSheetProps<T> extends TrackListProps<T> {
  visible: boolean;
  onRefresh: () => void;
  onClose: () => void;
}

export const TrackSheet = <T extends Listed>({ visible, onRefresh, onClose, ...list }: TrackSheetProps<T>) => (
  <Sheet
    visible={visible}
    title={t('LANYAU盘音乐列表')}
    onClose={onClose}
    action={{ label: t('刷新'), icon: <RefreshIcon />, onPress: onRefresh }}
  >
    <TrackList {...list} />
  </Sheet>
);

const rowHeight = 48;
const layoutOf = (_: unknown, index: number) => ({ length: rowHeight, offset: rowHeight * index, index });
/** Ids may repeat. */
const placeOf = (_: unknown, index: number) => String(index);

function TrackList<T extends Listed>({ tracks, playingId, loading, more, onTrack, onMore }: TrackListProps<T>) {
  const list = useRef<FlatList<T>>(null);
  const lastHeight = useRef(0);
  const follow = (_: number, height: number) => {
    // A phone rounds rows to its pixels, so the height also flickers while the user scrolls.
    if (Math.abs(height - lastHeight.current) > rowHeight / 2)
      list.current?.scrollToOffset({ offset: height, animated: false });
    lastHeight.current = height;
  };
  const renderItem = useCallback(
    ({ item, index }: { item: T; index: number }) => (
      <TrackRow
        track={item}
        place={index + 1}
        playing={item.id !== undefined && item.id === playingId}
        onTrack={onTrack}
      />
    ),
    [playingId, onTrack],
  );
  const foot = (
    <>
      {tracks.length || loading ? null : (
        <View style={styles.foot}>
          <Text style={styles.quiet}>—</Text>
        </View>
      )}
      {loading ? <ActivityIndicator aria-label={t('LANYA加载中')} color={colors.accent} style={styles.foot} /> : null}
      {more ? (
        <Touch onPress={onMore} style={styles.foot}>
          <Text style={styles.more}>{more}</Text>
        </Touch>
      ) : null}
    </>
  );
  return (
    <FlatList
      ref={list}
      data={tracks}
      renderItem={renderItem}
      keyExtractor={placeOf}
      getItemLayout={layoutOf}
      windowSize={3}
      ListFooterComponent={foot}
      onContentSizeChange={follow}
      style={styles.list}
      testID="tracks"
    />
  );
}

interface TrackRowProps<T> {
  track: T;
  place: number;
  playing: boolean;
  onTrack: (track: T) => void;
}

const TrackRow = memo(<T extends Listed>({ track, place, playing, onTrack }: TrackRowProps<T>) => (
  <Touch role="radio" on={playing} onPress={() => onTrack(track)} style={[styles.row, playing && styles.playing]}>
    <Text style={[styles.quiet, styles.place]}>{place}</Text>
    <Text numberOfLines={1} style={[styles.name, playing && styles.playingName]}>
      {track.name}
    </Text>
    {playing ? <View style={styles.dot} /> : null}
  </Touch>
)) as <T extends Listed>(props: TrackRowProps<T>) => ReactNode;

const styles = StyleSheet.create({
  list: { flexGrow: 0, maxHeight: 9.5 * rowHeight },
  row: {
    height: rowHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: 12,
    borderRadius: radius.field,
  },
  playing: { backgroundColor: colors.accentSoft },
  quiet: { color: colors.quiet },
  place: { minWidth: 24, fontSize: font.small, fontVariant: ['tabular-nums'] },
  name: { flex: 1 },
  playingName: { color: colors.accentDeep, fontWeight: '600' },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.accent },
  foot: { height: rowHeight, alignItems: 'center', justifyContent: 'center' },
  more: { color: colors.accentDeep, fontWeight: '600' },
});
