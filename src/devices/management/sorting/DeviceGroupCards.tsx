/** Draws the categories as cards that open, with a tick box for each device in them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { categoryName } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { TickMark } from '../../../widgets/entry/Tick';
import { Touch } from '../../../widgets/Touch';
import { useSettling } from '../../../widgets/settling';
import { SettlingRow } from '../../../widgets/SettlingRows';
import { ListState } from '../../kit/lists/ListState';
import type { DeviceRecord } from '../../record';
import type { DeviceGroup, DeviceGroups } from './DeviceGroups';

export const DeviceGroupCards = observer(({ groups }: { groups: DeviceGroups }) => {
  const { sheBeiFenLeiData, isTold, isLost } = groups.state;
  const ids = sheBeiFenLeiData.flatMap(group => [group, ...shownIn(group)].map(({ businessId }) => businessId));
  const moved = useSettling(
    ids.map((id, top) => ({ id, top })),
    ids.length,
  );
  return (
    <>
      <ListState
        list={isTold ? sheBeiFenLeiData : undefined}
        isLost={isLost}
        onRetry={() => void groups.getSheBeiFenLei()}
      />
      {sheBeiFenLeiData.map(group => (
        <GroupCard key={group.businessId} group={group} groups={groups} moved={moved} />
      ))}
      <View style={styles.room} />
    </>
  );
});

const shownIn = ({ zhanKai, devices }: DeviceGroup): readonly DeviceRecord[] => (zhanKai && devices) || [];

interface GroupCardProps {
  group: DeviceGroup;
  groups: DeviceGroups;
  /** The devices of a group above have come, and these rows with them under a finger. */
  moved: ReadonlyMap<string, unknown>;
}

const GroupCard = ({ group, groups, moved }: GroupCardProps) => {
  const { businessId, zhanKai = false, devices } = group;
  return (
    <Card>
      <SettlingRow settles={moved.has(businessId)}>
        <Touch open={zhanKai} onPress={() => void groups.getSheBeiByClassiftId(businessId)} style={styles.row}>
          <Picture name={zhanKai ? 'down' : 'forward'} size={22} color={colors.quiet} />
          <Text numberOfLines={2} style={styles.category}>
            {categoryName(group)}
          </Text>
        </Touch>
      </SettlingRow>
      {shownIn(group).map(device => (
        <SettlingRow key={device.businessId} settles={moved.has(device.businessId)}>
          <DeviceLine device={device} groups={groups} />
        </SettlingRow>
      ))}
      {zhanKai ? <ListState list={devices} picture="devices" lines={[t('该分类下暂无设备')]} /> : null}
    </Card>
  );
};

const DeviceLine = observer(({ device, groups }: { device: DeviceRecord; groups: DeviceGroups }) => {
  const { businessId, nickName } = device;
  const ticked = groups.state.xuanZhongDeviceList.has(businessId);
  return (
    <Touch
      role="checkbox"
      on={ticked}
      onPress={() => groups.xuanZhongDevice(businessId, nickName)}
      style={[styles.row, styles.device]}
    >
      <Text style={styles.name}>{nickName}</Text>
      <TickMark on={ticked} size={24} />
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
