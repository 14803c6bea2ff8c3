/** A master's page: three counts that filter, a search, a card for each slave, and the bar that leads to what concerns them all. */
import { observer } from 'mobx-react-lite';
import { useDeferredValue } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { asScreen } from '../../../navigation/asScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Empty } from '../../../widgets/Empty';
import { Field } from '../../../widgets/entry/Field';
import { FloatingButton } from '../../../widgets/buttons/FloatingButton';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { useSettling } from '../../../widgets/settling';
import { SettlingRow } from '../../../widgets/SettlingRows';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { WindowedList } from '../../../widgets/WindowedList';
import { BatchControlView } from '../batch/BatchControlView';
import { AddDeviceDialog, DeviceActionDialog } from './AddressDialogs';
import type { Filter, Roster } from './Roster';
import { cardHeight, SlaveCard } from './SlaveCard';
import { SlaveList, type Tab } from './SlaveList';

interface Props {
  screen: SlaveList;
}

const countHeight = 68;
/** Beside the search box, where the floating button covers nothing until it is dragged. */
const weatherRoom = { top: 2 * gutter + countHeight + 2, width: 62 };

const SlaveListView = ({ screen }: Props) => (
  <View style={styles.page} testID="slaves">
    <Counts roster={screen.roster} />
    <Search roster={screen.roster} />
    <Cards screen={screen} />
    <TabBar screen={screen} />
    <FloatingButton
      icon="weather"
      label={t('WEATHER实时天气')}
      initialY={weatherRoom.top}
      onPress={() => screen.openWeather()}
    />
    <ClearAlarm screen={screen} />
    <BatchControlView panel={screen.batch} />
    <AddDeviceDialog panel={screen.adding} />
    <DeviceActionDialog panel={screen.actions} />
  </View>
);

const counts: { filter: Filter; label: TextKey; color: string }[] = [
  { filter: 'all', label: '从机总数', color: colors.accentDeep },
  { filter: 'online', label: '在线从机', color: colors.good },
  { filter: 'alarm', label: '异常从机', color: colors.bad },
];

const Counts = observer(({ roster }: { roster: Roster }) => (
  <View style={styles.counts}>
    {counts.map(({ filter, label, color }) => {
      const marked = roster.state.filter === filter;
      return (
        <Touch
          key={filter}
          role="checkbox"
          on={marked}
          onPress={() => roster.toggleFilter(filter)}
          style={[styles.count, marked && styles.markedCount]}
          testID={`count-${filter}`}
        >
          <Text style={[styles.number, { color }]}>
            {roster.state.counts?.[filter] ?? '--'}
            <Text style={styles.label}>{t('台')}</Text>
          </Text>
          <View style={styles.countLabel}>
            <Text style={[styles.label, marked && styles.markedLabel]}>{t(label)}</Text>
          </View>
        </Touch>
      );
    })}
  </View>
));

const Search = observer(({ roster }: { roster: Roster }) => (
  <View style={styles.search}>
    <Field
      bare
      picture="search"
      label={t('搜索从机')}
      placeholder={t('搜索从机')}
      value={roster.state.searchQuery}
      onChangeText={text => roster.search(text)}
      returnKeyType="search"
    />
  </View>
));

const Cards = observer(({ screen }: Props) => {
  const { counts: heard, filter, searchQuery } = screen.roster.state;
  // A search may bring a window full of other cards: the typed letter does not wait for them.
  const shown = useDeferredValue(screen.roster.state.shown);
  const moved = useSettling(
    shown.map(({ key: id }, top) => ({ id, top })),
    shown.length,
    useDeferredValue(`${filter} ${searchQuery}`),
  );
  return (
    <WindowedList
      items={shown}
      heightOf={cardHeight}
      row={slave => (
        <SettlingRow key={slave.key} settles={moved.has(slave.key)}>
          <SlaveCard screen={screen} slave={slave} />
        </SettlingRow>
      )}
      contentContainerStyle={styles.cards}
      testID="cards"
    >
      {heard && !screen.roster.state.shown.length ? <Empty picture="search" lines={[t('未找到从机')]} /> : null}
      <Button picture="add" text={t('添加新从机')} onPress={() => screen.adding.openPanel()} />
    </WindowedList>
  );
});

const tabs: { tab: Tab; label: TextKey; picture: PictureName; raised?: true }[] = [
  { tab: 'dataGroups', label: '数据组', picture: 'dataGroup' },
  { tab: 'batch', label: '批量控制', picture: 'batch', raised: true },
  { tab: 'programs', label: 'AI控制', picture: 'ai' },
];

/** Pale before the master has told of any slave. */
const TabBar = observer(({ screen }: Props) => (
  <View style={[styles.bar, { paddingBottom: useSafeAreaInsets().bottom }]}>
    {tabs.map(({ tab, label, picture, raised }) => (
      <Touch
        key={tab}
        disabled={!screen.roster.state.counts}
        onPress={() => screen.setActiveTab(tab)}
        style={styles.tab}
      >
        <View style={raised && styles.raised}>
          <Picture name={picture} size={raised ? 28 : 24} color={raised ? colors.card : colors.accent} />
        </View>
        <Text style={styles.label}>{t(label)}</Text>
      </Touch>
    ))}
  </View>
));

const ClearAlarm = observer(({ screen }: Props) => {
  const { state } = screen.roster;
  const cancel = () => (state.clearing = undefined);
  return state.clearing ? (
    <CustomModal
      visible
      title={state.clearing.face.get().name}
      button1={t('取消')}
      button2={t('确认')}
      onCancel={cancel}
      onBack={cancel}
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
  markedCount: { borderColor: colors.accent },
  number: { fontSize: font.large, fontWeight: '700', fontVariant: ['tabular-nums'] },
  label: { color: colors.quiet, fontSize: font.small, fontWeight: '400', textAlign: 'center' },
  markedLabel: { color: colors.accentDeep, fontWeight: '700' },
  search: { marginLeft: gutter, marginRight: gutter + weatherRoom.width, marginBottom: gutter },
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

export default asScreen(SlaveList, SlaveListView);
