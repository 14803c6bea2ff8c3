/** Draws the categories as cards that open, with a tick box for each device in them. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { categoryName } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { Empty } from '../../../widgets/Empty';
import { Card } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { TickMark } from '../../../widgets/entry/Tick';
import { Touch } from '../../../widgets/Touch';
import { ListState } from '../../kit/lists/ListState';
import type { DeviceRecord } from '../../record';
import type { DeviceGroup, DeviceGroups } from './DeviceGroups';

export const DeviceGroupCards = observer(({ groups }: { groups: DeviceGroups }) => (
  <>
    <ListState
      list={groups.state.isTold ? groups.state.sheBeiFenLeiData : undefined}
      isLost={groups.state.isLost}
      onRetry={() => void groups.getSheBeiFenLei()}
    />
    {groups.state.sheBeiFenLeiData.map(group => (
      <GroupCard key={group.businessId} group={group} groups={groups} />
    ))}
    <View style={styles.room} />
  </>
));

const GroupCard = observer(({ group, groups }: { group: DeviceGroup; groups: DeviceGroups }) => {
  const { businessId, zhanKai = false, devices = [] } = group;
  return (
    <Card>
      <Touch open={zhanKai} onPress={() => void groups.getSheBeiByClassiftId(businessId)} style={styles.row}>
        <Picture name={zhanKai ? 'down' : 'forward'} size={22} color={colors.quiet} />
        <Text numberOfLines={2} style={styles.category}>
          {categoryName(group)}
        </Text>
      </Touch>
      {zhanKai && devices.map(device => <DeviceLine key={device.businessId} device={device} groups={groups} />)}
      {zhanKai && !devices.length ? <Empty picture="devices" lines={[t('该分类下暂无设备')]} /> : null}
    </Card>
  );
});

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
