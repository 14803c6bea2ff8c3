/** The screen of a master: filters with the number of slaves, a search, the slaves' cards, and a tab bar. */
import { observer } from 'mobx-react-lite';
import { useDeferredValue } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../../navigation/createScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { EmptyState } from '../../../widgets/EmptyState';
import { Field } from '../../../widgets/entry/Field';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Page } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { useRecentlyMovedRows } from '../../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { useKeyboardShown } from '../../../widgets/useKeyboardShown';
import { WindowedList } from '../../../widgets/WindowedList';
import { OfflineView } from '../../kit/page/OfflineView';
import { BatchControlView } from '../batch/BatchControlView';
import { AddDeviceDialog, DeviceActionDialog } from './AddressDialogs';
import type { Filter, SlaveCollection } from './SlaveCollection';
import { getCardHeight, SlaveCard } from './SlaveCard';
import { SlaveList, type Tab } from './SlaveList';

interface Props {
  screen: SlaveList;
}

const countHeight = 68;
/** The free space next to the search box, where the floating weather button is until the user drags it. */
const weatherButtonSpace = { top: 2 * gutter + countHeight + 2, width: 62 };

const SlaveListView = ({ screen }: Props) => (
  <>
    {screen.isOnline ? (
      <Slaves screen={screen} />
    ) : (
      <Page testID="slaves">
        <OfflineView isStatusKnown={screen.isOnline !== undefined} />
      </Page>
    )}
    <ClearAlarmDialog screen={screen} />
    <BatchControlView panel={screen.batch} />
    <AddDeviceDialog panel={screen.addPanel} />
    <DeviceActionDialog panel={screen.actionPanel} />
  </>
);

const Slaves = ({ screen }: Props) => (
  <View style={styles.page} testID="slaves">
    <Counts slaves={screen.slaves} />
    <Search slaves={screen.slaves} />
    <Cards screen={screen} />
    <TabBar screen={screen} />
    <FloatingButton
      icon="weather"
      label={t('WEATHER实时天气')}
      initialY={weatherButtonSpace.top}
      onPress={() => screen.openWeather()}
    />
  </View>
);

const countFilters: { filter: Filter; label: TextKey; color: string }[] = [
  { filter: 'all', label: '从机总数', color: colors.accentDeep },
  { filter: 'online', label: '在线从机', color: colors.good },
  { filter: 'alarm', label: '异常从机', color: colors.bad },
];

const Counts = observer(({ slaves }: { slaves: SlaveCollection }) => (
  <View style={styles.counts}>
    {countFilters.map(({ filter, label, color }) => {
      const selected = slaves.state.filter === filter;
      return (
        <Touch
          key={filter}
          role="checkbox"
          on={selected}
          onPress={() => slaves.toggleFilter(filter)}
          style={[styles.count, selected && styles.selectedCount]}
          testID={`count-${filter}`}
        >
          <Text style={[styles.number, { color }]}>
            {slaves.state.counts?.[filter] ?? '--'}
            <Text style={styles.label}>{t('台')}</Text>
          </Text>
          <View style={styles.countLabel}>
            <Text style={[styles.label, selected && styles.selectedLabel]}>{t(label)}</Text>
          </View>
        </Touch>
      );
    })}
  </View>
));

const Search = observer(({ slaves }: { slaves: SlaveCollection }) => (
  <View style={styles.search}>
    <Field
      hideLabel
      icon="search"
      label={t('搜索从机')}
      placeholder={t('搜索从机')}
      value={slaves.state.searchQuery}
      onChangeText={text => slaves.search(text)}
      returnKeyType="search"
    />
  </View>
));

const Cards = observer(({ screen }: Props) => {
  const { counts: reportedCounts, filter, searchQuery } = screen.slaves.state;
  // Deferred, because a search may replace all visible cards, and the text that the user types must appear before that.
  const shownSlaves = useDeferredValue(screen.slaves.state.shownSlaves);
  const moved = useRecentlyMovedRows(
    shownSlaves.map(({ key }) => key),
    useDeferredValue(`${filter} ${searchQuery}`),
  );
  return (
    <WindowedList
      items={shownSlaves}
      getItemHeight={getCardHeight}
      renderItem={slave => (
        <TapGuardedRow key={slave.key} ignoresTaps={moved.has(slave.key)}>
          <SlaveCard screen={screen} slave={slave} />
        </TapGuardedRow>
      )}
      contentContainerStyle={styles.cards}
      testID="cards"
    >
      {reportedCounts && !screen.slaves.state.shownSlaves.length ? (
        <EmptyState icon="search" lines={[t('未找到从机')]} />
      ) : null}
      <Button icon="add" text={t('添加新从机')} onPress={() => screen.addPanel.openPanel()} />
    </WindowedList>
  );
});

const tabs: { tab: Tab; label: TextKey; icon: IconName; raised?: true }[] = [
  { tab: 'dataGroups', label: '数据组', icon: 'dataGroup' },
  { tab: 'batch', label: '批量控制', icon: 'batch', raised: true },
  { tab: 'programs', label: 'AI控制', icon: 'ai' },
];

/** Disabled until the master has reported its slaves. Hidden while the keyboard is open. */
const TabBar = observer(({ screen }: Props) => {
  const { bottom } = useSafeAreaInsets();
  const isKeyboardShown = useKeyboardShown();
  if (isKeyboardShown) return null;
  return (
    <View style={[styles.bar, { paddingBottom: bottom }]}>
      {tabs.map(({ tab, label, icon, raised }) => (
        <Touch
          key={tab}
          disabled={!screen.slaves.state.counts}
          onPress={() => screen.setActiveTab(tab)}
          style={styles.tab}
        >
          <View style={raised && styles.raised}>
            <Icon name={icon} size={raised ? 28 : 24} color={raised ? colors.card : colors.accent} />
          </View>
          <Text style={styles.label}>{t(label)}</Text>
        </Touch>
      ))}
    </View>
  );
});

const ClearAlarmDialog = observer(({ screen }: Props) => {
  const { state } = screen.slaves;
  const cancel = () => (state.slaveToClear = undefined);
  return state.slaveToClear ? (
    <CustomModal
      visible
      title={state.slaveToClear.summary.get().name}
      button1={t('取消')}
      button2={t('确认')}
      onCancel={cancel}
      onBackKey={cancel}
      onConfirm={() => screen.qingChuBaoJingMa()}
    >
      {`${t('确认要清除报警码吗')}?`}
    </CustomModal>
  ) : null;
});

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  counts: { flexDirection: 'row', gap: 8, margin: gutter },
  count: {
    flex: 1,
    height: countHeight,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.card,
    borderWidth: 1,
    borderColor: colors.card,
    backgroundColor: colors.card,
  },
  countLabel: { minHeight: 18, paddingHorizontal: 8, justifyContent: 'center' },
  selectedCount: { borderColor: colors.accent },
  number: { fontSize: font.large, fontWeight: '700', fontVariant: ['tabular-nums'] },
  label: { color: colors.quiet, fontSize: font.small, fontWeight: '400', textAlign: 'center' },
  selectedLabel: { color: colors.accentDeep, fontWeight: '700' },
  search: { marginLeft: gutter, marginRight: gutter + weatherButtonSpace.width, marginBottom: gutter },
  cards: { paddingHorizontal: gutter, paddingBottom: 36 },
  bar: {
    flexDirection: 'row',
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
    backgroundColor: colors.card,
  },
  tab: { flex: 1, height: 58, alignItems: 'center', justifyContent: 'flex-end', gap: 2, paddingBottom: 7 },
  raised: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 26,
    backgroundColor: colors.accent,
    boxShadow: '0 4px 12px rgba(31,35,41,0.22)',
  },
});

export default createScreen(SlaveList, SlaveListView);
