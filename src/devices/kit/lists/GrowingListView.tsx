/** A page that ends in a growing list: a card of rows, with what tells that it loads, is empty or has more. */
import { observer } from 'mobx-react-lite';
import { memo, type ReactNode, useCallback } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { t } from '../../../shell/i18n';
import { Empty } from '../../../widgets/Empty';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { GrowingList } from './GrowingList';

export const DataLoading = () => (
  <View role="status" style={styles.line} testID="data-loading">
    <ActivityIndicator size="small" color={colors.accent} />
    <Text style={styles.quiet}>{t('ALISLSINDEX数据加载中')}...</Text>
  </View>
);

const Foot = observer(({ list }: { list: Pick<GrowingList<unknown>, 'state' | 'more'> }) => {
  const { state } = list;
  if (state.wuShuJu) return <Empty picture="log" lines={[t('ALISLSINDEX该时间段内无数据')]} />;
  if (state.chuShiHuaJiaZai || state.isRefreshing) return <DataLoading />;
  if (!state.list.length) return <View style={styles.line} />;
  return state.isJiaZaiWanCheng ? (
    <View style={styles.line}>
      <Text style={styles.quiet}>{t('ALISLSINDEX没有更多数据了')}</Text>
    </View>
  ) : (
    <Touch onPress={() => list.more()} style={styles.line}>
      <Text style={styles.more}>{t('ALISLSINDEX加载更多')}</Text>
    </Touch>
  );
});

export interface GrowingListProps<T> {
  list: GrowingList<T>;
  /** The page's other cards. */
  above: ReactNode;
  /** The first lines of the list's card. */
  head: ReactNode;
  /** Keep it the same function: rows that are there are then not drawn again. */
  row: (entry: T, index: number) => ReactNode;
  /** Only the rows scroll; otherwise the whole page does. */
  pinned?: boolean;
  /** From edge to edge, without cards. */
  flat?: boolean;
}

const Line = memo(<T,>({ row, entry, index }: Pick<GrowingListProps<T>, 'row'> & { entry: T; index: number }) => (
  <View style={styles.card} testID="row">
    {row(entry, index)}
  </View>
)) as <T>(props: Pick<GrowingListProps<T>, 'row'> & { entry: T; index: number }) => ReactNode;

const place = (_: unknown, index: number) => String(index);

export const GrowingListView = observer(<T,>({ list, above, head, row, pinned, flat }: GrowingListProps<T>) => {
  const { bottom } = useSafeAreaInsets();
  const renderItem = useCallback(
    ({ item, index }: { item: T; index: number }) => <Line row={row} entry={item} index={index} />,
    [row],
  );
  const sides = { paddingHorizontal: flat ? 0 : gutter };
  const top = (
    <View style={!flat && styles.cards}>
      {above}
      <View style={[styles.card, !flat && styles.first]}>{head}</View>
    </View>
  );
  return (
    <View style={styles.page}>
      {pinned ? <View style={sides}>{top}</View> : null}
      <FlatList
        data={list.state.list}
        renderItem={renderItem}
        keyExtractor={place}
        initialNumToRender={list.size}
        ListHeaderComponent={pinned ? undefined : top}
        ListFooterComponent={
          <View style={[styles.card, !flat && styles.last]}>
            <Foot list={list} />
          </View>
        }
        contentContainerStyle={[sides, { paddingBottom: gutter + bottom }]}
        keyboardShouldPersistTaps="handled"
      />
    </View>
  );
});

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  cards: { paddingTop: gutter, gap: gutter },
  card: { backgroundColor: colors.card, paddingHorizontal: space },
  first: { borderTopLeftRadius: radius.card, borderTopRightRadius: radius.card },
  last: { borderBottomLeftRadius: radius.card, borderBottomRightRadius: radius.card },
  line: { minHeight: 52, flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8 },
  quiet: { color: colors.quiet, fontSize: font.small },
  more: { color: colors.accentDeep, fontSize: font.small, fontWeight: '600' },
});
