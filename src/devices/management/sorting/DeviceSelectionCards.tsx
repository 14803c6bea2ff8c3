/** Shows each category as a card. A tap expands the card to show its devices, each with a checkbox. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { categoryName } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { CheckboxIcon } from '../../../widgets/entry/Checkbox';
import { Touch } from '../../../widgets/Touch';
import { useRecentlyMovedRows } from '../../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import type { DeviceRecord } from '../../record';
import type { CategoryWithDevices, DeviceSelection } from './DeviceSelection';

export const DeviceSelectionCards = observer(({ selection }: { selection: DeviceSelection }) => {
  const { sheBeiFenLeiData, isLoaded, hasLoadingFailed } = selection.state;
  const ids = sheBeiFenLeiData.flatMap(category =>
    [category, ...expandedDevices(category)].map(({ businessId }) => businessId),
  );
  const recentlyMoved = useRecentlyMovedRows(ids);
  return (
    <>
      <ListPlaceholder
        list={isLoaded ? sheBeiFenLeiData : undefined}
        hasLoadingFailed={hasLoadingFailed}
        onRetry={() => void selection.getSheBeiFenLei()}
      />
      {sheBeiFenLeiData.map(category => (
        <CategoryCard
          key={category.businessId}
          category={category}
          selection={selection}
          recentlyMoved={recentlyMoved}
        />
      ))}
      <View style={styles.spaceForButtons} />
    </>
  );
});

/** The devices that are displayed on the category's card. */
const expandedDevices = ({ zhanKai, devices }: CategoryWithDevices): readonly DeviceRecord[] =>
  zhanKai && devices ? devices : [];

interface CategoryCardProps {
  category: CategoryWithDevices;
  selection: DeviceSelection;
  /**
   * The ids of rows that ignore taps for a moment, because the devices of a category above have just pushed them down.
   */
  recentlyMoved: ReadonlyMap<string, unknown>;
}

const CategoryCard = ({ category, selection, recentlyMoved }: CategoryCardProps) => {
  const { businessId, zhanKai = false, devices } = category;
  return (
    <Card>
      <TapGuardedRow ignoresTaps={recentlyMoved.has(businessId)}>
        <Touch expanded={zhanKai} onPress={() => void selection.getSheBeiByClassiftId(businessId)} style={styles.row}>
          <Icon name={zhanKai ? 'down' : 'forward'} size={22} color={colors.quiet} />
          <Text numberOfLines={2} style={styles.categoryText}>
            {categoryName(category)}
          </Text>
        </Touch>
      </TapGuardedRow>
      {expandedDevices(category).map(device => (
        <TapGuardedRow key={device.businessId} ignoresTaps={recentlyMoved.has(device.businessId)}>
          <DeviceCheckboxRow device={device} selection={selection} />
        </TapGuardedRow>
      ))}
      {zhanKai ? <ListPlaceholder list={devices} icon="devices" emptyTexts={[t('该分类下暂无设备')]} /> : null}
    </Card>
  );
};

const DeviceCheckboxRow = observer(({ device, selection }: { device: DeviceRecord; selection: DeviceSelection }) => {
  const { businessId, nickName } = device;
  const isSelected = selection.state.xuanZhongDeviceList.has(businessId);
  return (
    <Touch
      role="checkbox"
      on={isSelected}
      onPress={() => selection.xuanZhongDevice(businessId, nickName)}
      style={[styles.row, styles.device]}
    >
      <Text style={styles.name}>{nickName}</Text>
      <CheckboxIcon on={isSelected} size={24} />
    </Touch>
  );
});

const styles = StyleSheet.create({
  row: { minHeight: 54, flexDirection: 'row', alignItems: 'center', gap: 10 },
  categoryText: { flex: 1, fontSize: font.text, fontWeight: '600' },
  device: { paddingLeft: 32, borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  name: { flex: 1, fontSize: font.text, paddingVertical: 8 },
  /** Keeps the last rows visible when the buttons appear at the bottom of the screen. */
  spaceForButtons: { height: 100 },
});
