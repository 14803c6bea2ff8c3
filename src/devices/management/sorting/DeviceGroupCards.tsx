/** Draws the categories as cards that open, with a tick box for each device in them. */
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
import { useRecentlyMoved } from '../../../widgets/useRecentlyMoved';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import type { DeviceRecord } from '../../record';
import type { DeviceGroup, DeviceGroups } from './DeviceGroups';

export const DeviceGroupCards = observer(({ groups }: { groups: DeviceGroups }) => {
  const { sheBeiFenLeiData, isLoaded, isLost } = groups.state;
  const ids = sheBeiFenLeiData.flatMap(group => [group, ...visibleDevices(group)].map(({ businessId }) => businessId));
  const recentlyMoved = useRecentlyMoved(
    ids.map((id, top) => ({ id, top })),
    ids.length,
  );
  return (
    <>
      <ListPlaceholder
        list={isLoaded ? sheBeiFenLeiData : undefined}
        isLost={isLost}
        onRetry={() => void groups.getSheBeiFenLei()}
      />
      {sheBeiFenLeiData.map(group => (
        <GroupCard key={group.businessId} group={group} groups={groups} recentlyMoved={recentlyMoved} />
      ))}
      <View style={styles.room} />
    </>
  );
});

const visibleDevices = ({ zhanKai, devices }: DeviceGroup): readonly DeviceRecord[] => (zhanKai && devices) || [];

interface GroupCardProps {
  group: DeviceGroup;
  groups: DeviceGroups;
  /** The devices of a group above have come, and these rows with them under a finger. */
  recentlyMoved: ReadonlyMap<string, unknown>;
}

const GroupCard = ({ group, groups, recentlyMoved }: GroupCardProps) => {
  const { businessId, zhanKai = false, devices } = group;
  return (
    <Card>
      <TapGuardedRow ignoresTaps={recentlyMoved.has(businessId)}>
        <Touch open={zhanKai} onPress={() => void groups.getSheBeiByClassiftId(businessId)} style={styles.row}>
          <Icon name={zhanKai ? 'down' : 'forward'} size={22} color={colors.quiet} />
          <Text numberOfLines={2} style={styles.category}>
            {categoryName(group)}
          </Text>
        </Touch>
      </TapGuardedRow>
      {visibleDevices(group).map(device => (
        <TapGuardedRow key={device.businessId} ignoresTaps={recentlyMoved.has(device.businessId)}>
          <DeviceCheckboxRow device={device} groups={groups} />
        </TapGuardedRow>
      ))}
      {zhanKai ? <ListPlaceholder list={devices} icon="devices" emptyTexts={[t('该分类下暂无设备')]} /> : null}
    </Card>
  );
};

const DeviceCheckboxRow = observer(({ device, groups }: { device: DeviceRecord; groups: DeviceGroups }) => {
  const { businessId, nickName } = device;
  const isSelected = groups.state.xuanZhongDeviceList.has(businessId);
  return (
    <Touch
      role="checkbox"
      on={isSelected}
      onPress={() => groups.xuanZhongDevice(businessId, nickName)}
      style={[styles.row, styles.device]}
    >
      <Text style={styles.name}>{nickName}</Text>
      <CheckboxIcon on={isSelected} size={24} />
    </Touch>
  );
});

const styles = StyleSheet.create({
  row: { minHeight: 54, flexDirection: 'row', alignItems: 'center', gap: 10 },
  category: { flex: 1, fontSize: font.text, fontWeight: '600' },
  device: { paddingLeft: 32, borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.line },
  name: { flex: 1, fontSize: font.text, paddingVertical: 8 },
  /** The last rows stay in sight when the buttons appear below them. */
  room: { height: 100 },
});
