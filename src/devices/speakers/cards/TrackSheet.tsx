/** The sheet with the tracks on a USB stick. When more tracks are loaded, the list scrolls to its end. */
import { memo, type ReactNode, useCallback, useRef } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { RefreshIcon } from '../../../widgets/bluetooth/BleIcons';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Text } from '../../../widgets/Text';
import { colors, font, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

/**
 * The least that a track needs for this list. The components are generic, so `onTrackPress` gets
 * the caller's own track type back.
 */
interface ListedTrack {
  /**
   * A track without an id is never marked as playing.
   */
  id: string | undefined;
  name: string;
}

interface TrackListProps<T> {
  tracks: readonly T[];
  playingId: string | undefined;
  /** Shows a spinner below the tracks. */
  loading?: boolean;
  /** The text of the last row, which loads more tracks. Omit it if all tracks are loaded. */
  moreText: string | undefined;
  /** Pass the same function each time, for example from `useCallback`. Otherwise all rows render again. */
  onTrackPress: (track: T) => void;
  onMore: () => void;
}

export interface TrackSheetProps<T> extends TrackListProps<T> {
  visible: boolean;
  onRefresh: () => void;
  onClose: () => void;
}

/**
 * Splits the props: the sheet uses the first three, and the others go to `TrackList` unchanged.
 */
export const TrackSheet = <T extends ListedTrack>({
  visible,
  onRefresh,
  onClose,
  ...listProps
}: TrackSheetProps<T>) => (
  <Sheet
    visible={visible}
    title={t('LANYAU盘音乐列表')}
    onClose={onClose}
    action={{ label: t('刷新'), icon: <RefreshIcon />, onPress: onRefresh }}
  >
    <TrackList {...listProps} />
  </Sheet>
);

/**
 * Rows, footer parts, `getItemLayout`, the scroll threshold and the height of the list depend on
 * this number. A row of another height would make the computed offsets wrong.
 */
const rowHeight = 48;
/**
 * Lets the list find a row without measuring those before it: row 3 starts at 3 * 48 = 144. This
 * holds as long as there is no header or separator.
 */
const getItemLayout = (_: unknown, index: number) => ({ length: rowHeight, offset: rowHeight * index, index });
/** The tracks' ids can't be keys, because they may repeat. */
const keyFromPosition = (_: unknown, index: number) => String(index);

function TrackList<T extends ListedTrack>({
  tracks,
  playingId,
  loading,
  moreText,
  onTrackPress,
  onMore,
}: TrackListProps<T>) {
  const listRef = useRef<FlatList<T>>(null);
  // A ref and not state, because storing the height must not cause a render.
  const previousHeight = useRef(0);
  // Ten more rows change the height by 480, which is over the limit of 24, so the list scrolls. A
  // change from 480 to 480.5 doesn't count. The first measurement counts as new rows too, because
  // the stored height starts at 0, and so does a footer row that appears or goes away.
  const scrollToEndIfResized = (_: number, height: number) => {
    // Ignore small changes: phones round the height of rows to whole pixels, so the total also changes during
    // scrolling.
    const hasNewRows = Math.abs(height - previousHeight.current) > rowHeight / 2;
    // The full height is beyond the last scroll position, so the visible height needn't be known.
    if (hasNewRows) listRef.current?.scrollToOffset({ offset: height, animated: false });
    // Also stored after an ignored change, so the next comparison uses the latest height.
    previousHeight.current = height;
  };
  // Without the check for `undefined`, tracks without an id would be marked while `playingId` is
  // `undefined`. If ids repeat, each track with the playing id is marked. New tracks alone don't
  // change this function.
  const renderItem = useCallback(
    ({ item, index }: { item: T; index: number }) => (
      <TrackRow
        track={item}
        position={index + 1}
        isPlaying={item.id !== undefined && item.id === playingId}
        onTrackPress={onTrackPress}
      />
    ),
    [playingId, onTrackPress],
  );
  // The dash has to wait until loading ends, or an unfinished list would look empty.
  const isEmpty = !tracks.length && !loading;
  const footer = (
    <>
      {isEmpty ? (
        <View style={styles.foot}>
          <Text style={styles.quiet}>—</Text>
        </View>
      ) : null}
      {loading ? <ActivityIndicator aria-label={t('LANYA加载中')} color={colors.accent} style={styles.foot} /> : null}
      {moreText ? (
        <Touch onPress={onMore} style={styles.foot}>
          <Text style={styles.more}>{moreText}</Text>
        </Touch>
      ) : null}
    </>
  );
  return (
    <FlatList
      ref={listRef}
      data={tracks}
      renderItem={renderItem}
      keyExtractor={keyFromPosition}
      getItemLayout={getItemLayout}
      windowSize={3}
      ListFooterComponent={footer}
      onContentSizeChange={scrollToEndIfResized}
      style={styles.list}
      testID="tracks"
    />
  );
}

interface TrackRowProps<T> {
  track: T;
  position: number;
  isPlaying: boolean;
  onTrackPress: (track: T) => void;
}

/**
 * When `playingId` changes, `memo` skips rows whose props are the same, so just those that gain or
 * lose the mark render again. The cast restores the type parameter, which `memo` drops.
 */
const TrackRow = memo(<T extends ListedTrack>({ track, position, isPlaying, onTrackPress }: TrackRowProps<T>) => (
  <Touch
    role="radio"
    on={isPlaying}
    onPress={() => onTrackPress(track)}
    style={[styles.row, isPlaying && styles.playing]}
  >
    <Text style={[styles.quiet, styles.place]}>{position}</Text>
    <Text numberOfLines={1} style={[styles.name, isPlaying && styles.playingName]}>
      {track.name}
    </Text>
    {isPlaying ? <View style={styles.dot} /> : null}
  </Touch>
)) as <T extends ListedTrack>(props: TrackRowProps<T>) => ReactNode;

/**
 * The maximum height is 9.5 * 48 = 456. It cuts a row in half, which shows that the list goes on.
 * Shorter lists keep their own height because `flexGrow` is 0.
 */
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
