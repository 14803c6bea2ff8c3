/** Draws the devices of all categories and what can be done with the ticked ones. */
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { CategoryDialog } from '../../kit/binding/CategoryDialog';
import { DeviceGroupCards } from './DeviceGroupCards';
import { ManageDevices } from './ManageDevices';
import { Question } from '../Question';

const ManageDevicesView = ({ screen }: { screen: ManageDevices }) => {
  const { groups, state } = screen;
  return (
    <Page
      fixed={
        groups.state.xuanZhongDeviceList.size ? (
          <View style={styles.buttons}>
            <Button
              text={t('移动设备')}
              picture="move"
              tone="quiet"
              onPress={() => (state.moving = groups.state.xuanZhongDeviceList)}
              style={styles.button}
            />
            <Button
              text={t('删除设备')}
              picture="delete"
              tone="delete"
              onPress={() => (state.deleting = groups.state.xuanZhongDeviceList)}
              style={styles.button}
            />
          </View>
        ) : null
      }
    >
      <DeviceGroupCards groups={groups} />
      <CategoryDialog
        visible={state.moving !== undefined}
        categories={groups.state.sheBeiFenLeiData}
        onChoice={category => void screen.yiDongSheBei(category)}
        onClose={() => (state.moving = undefined)}
        newCategory={screen.newCategory}
      />
      <Question
        visible={state.deleting !== undefined}
        title={t('SC1000136')}
        text={[t('SC1000140'), t('SC1000138')]}
        name={[...(state.deleting?.values() ?? [])].join(';')}
        button={t('SC1000139')}
        onConfirm={() => screen.shanChuSheBei()}
        onClose={() => (state.deleting = undefined)}
      />
    </Page>
  );
};

export default asScreen(ManageDevices, ManageDevicesView);

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});
