/**
 * A page with a `PagedList` at the end. Below the rows, it shows whether the list is loading, empty or has more
 * entries.
 */
import { observer } from 'mobx-react-lite';
import { memo, type ReactNode, useCallback } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../../shell/i18n';
import { EmptyState } from '../../../widgets/EmptyState';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { PagedList } from './PagedList';

/**
 * Depends on no list, so `OfflineView` can show it too while the status of a device is unknown.
 */
export const LoadingIndicator = () => (
  <View role="status" style={styles.footer} testID="data-loading">
    <ActivityIndicator size="small" color={colors.accent} />
    <Text style={styles.footerText}>{t('ALISLSINDEX数据加载中')}...</Text>
  </View>
);

/**
 * Observes the flags itself, so a change of a flag alone doesn't render the whole page again. The
 * order of the checks matters: the button comes last, so it is never offered while a page is
 * loading.
 */
const ListFooter = observer(({ list }: { list: Pick<PagedList<unknown>, 'state' | 'loadMore'> }) => {
  const { state } = list;
  if (state.wuShuJu) return <EmptyState icon="log" lines={[t('ALISLSINDEX该时间段内无数据')]} />;
  if (state.chuShiHuaJiaZai || state.isRefreshing) return <LoadingIndicator />;
  // Reached when the first page was refused: there are no entries, and no flag is set. The footer
  // keeps its height but offers no button, so only a reload starts again.
  if (!state.list.length) return <View style={styles.footer} />;
  return state.isJiaZaiWanCheng ? (
    <View style={styles.footer}>
      <Text style={styles.footerText}>{t('ALISLSINDEX没有更多数据了')}</Text>
    </View>
  ) : (
    <Touch onPress={() => list.loadMore()} style={styles.footer}>
      <Text style={styles.loadMoreText}>{t('ALISLSINDEX加载更多')}</Text>
    </Touch>
  );
});

export interface PagedListViewProps<T> {
  /**
   * The caller must start the first load with `getLogs`, as this view only calls `loadMore`. Until
   * the answer, the spinner shows, because `chuShiHuaJiaZai` starts as `true`.
   */
  list: PagedList<T>;
  /** The cards above the list. */
  pageHeader: ReactNode;
  /** The first lines in the card of the list. */
  listHeader: ReactNode;
  /** Pass the same function at each render. Otherwise, all rows render again. */
  renderRow: (entry: T, index: number) => ReactNode;
  /** Whether only the rows scroll. Otherwise, the headers scroll too. */
  stickyHeader?: boolean;
  /** Whether the list takes the full width of the screen, without a card around it. */
  fullWidth?: boolean;
}

/**
 * A row whose `renderRow`, `entry` and `index` are unchanged doesn't render again when a page is
 * added. `memo` loses the type parameter, so the cast brings it back.
 */
const ListRow = memo(
  <T,>({ renderRow, entry, index }: Pick<PagedListViewProps<T>, 'renderRow'> & { entry: T; index: number }) => (
    <View style={styles.card} testID="row">
      {renderRow(entry, index)}
    </View>
  ),
) as <T>(props: Pick<PagedListViewProps<T>, 'renderRow'> & { entry: T; index: number }) => ReactNode;

/**
 * The index can serve as the key because pages are only appended: after a full first page of 20,
 * the first entry of page 2 has the key `20` and keeps it until a reload empties the list.
 */
const indexAsKey = (_: unknown, index: number) => String(index);

export const PagedListView = observer(
  <T,>({ list, pageHeader, listHeader, renderRow, stickyHeader, fullWidth }: PagedListViewProps<T>) => {
    const { bottom } = useSafeAreaInsets();
    // Stays the same function while `renderRow` does. A new one at each render would make
    // `FlatList` render its cells again.
    const renderItem = useCallback(
      ({ item, index }: { item: T; index: number }) => <ListRow renderRow={renderRow} entry={item} index={index} />,
      [renderRow],
    );
    // Used for the scrolled content and, with `stickyHeader`, for the header outside it, so that
    // both line up.
    const horizontalPadding = { paddingHorizontal: fullWidth ? 0 : gutter };
    // Ends with the rounded top of the list's card. The rows continue it without corners and the
    // footer closes it, so the parts look like one card.
    const header = (
      <View style={!fullWidth && styles.headerCards}>
        {pageHeader}
        <View style={[styles.card, !fullWidth && styles.topCard]}>{listHeader}</View>
      </View>
    );
    return (
      <View style={styles.page}>
        {stickyHeader ? <View style={horizontalPadding}>{header}</View> : null}
        <FlatList
          data={list.state.list}
          renderItem={renderItem}
          keyExtractor={indexAsKey}
          initialNumToRender={list.pageSize}
          ListHeaderComponent={stickyHeader ? undefined : header}
          ListFooterComponent={
            <View style={[styles.card, !fullWidth && styles.bottomCard]}>
              <ListFooter list={list} />
            </View>
          }
          contentContainerStyle={[horizontalPadding, { paddingBottom: gutter + bottom }]}
          keyboardShouldPersistTaps="handled"
        />
      </View>
    );
  },
);

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  headerCards: { paddingTop: gutter, gap: gutter },
  card: { backgroundColor: colors.card, paddingHorizontal: cardPadding },
  topCard: { borderTopLeftRadius: radius.card, borderTopRightRadius: radius.card },
  bottomCard: { borderBottomLeftRadius: radius.card, borderBottomRightRadius: radius.card },
  footer: { minHeight: 52, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  footerText: { color: colors.quiet, fontSize: font.small },
  loadMoreText: { color: colors.accentDeep, fontSize: font.small, fontWeight: '600' },
});
