/** Draws the devices of all categories and what can be done with the ticked ones. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { CategoryDialog } from '../../kit/binding/CategoryDialog';
import { DeviceGroupCards } from './DeviceGroupCards';
import { ManageDevices } from './ManageDevices';
import { ConfirmDialog } from '../ConfirmDialog';

const ManageDevicesView = ({ screen }: { screen: ManageDevices }) => {
  const { groups, state } = screen;
  return (
    <Page
      footer={
        groups.state.xuanZhongDeviceList.size ? (
          <View style={styles.buttons}>
            <Button
              text={t('移动设备')}
              icon="move"
              tone="quiet"
              onPress={() => (state.devicesToMove = groups.state.xuanZhongDeviceList)}
              style={styles.button}
            />
            <Button
              text={t('删除设备')}
              icon="delete"
              tone="delete"
              onPress={() => (state.devicesToDelete = groups.state.xuanZhongDeviceList)}
              style={styles.button}
            />
          </View>
        ) : null
      }
    >
      <DeviceGroupCards groups={groups} />
      <CategoryDialog
        visible={state.devicesToMove !== undefined}
        categories={groups.state.sheBeiFenLeiData}
        onChoice={category => void screen.yiDongSheBei(category)}
        onClose={() => (state.devicesToMove = undefined)}
        newCategory={screen.newCategory}
      />
      <ConfirmDialog
        visible={state.devicesToDelete !== undefined}
        title={t('SC1000136')}
        text={[t('SC1000140'), t('SC1000138')]}
        name={[...(state.devicesToDelete?.values() ?? [])].join(';')}
        button={t('SC1000139')}
        onConfirm={() => screen.shanChuSheBei()}
        onClose={() => (state.devicesToDelete = undefined)}
      />
    </Page>
  );
};

export default createScreen(ManageDevices, ManageDevicesView);

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
});
