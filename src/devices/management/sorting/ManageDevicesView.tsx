/** Shows the devices of all categories, with buttons to move or delete the selected ones. */
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { CategoryDialog } from '../../kit/binding/CategoryDialog';
import { DeviceSelectionCards } from './DeviceSelectionCards';
import { ManageDevices } from './ManageDevices';
import { ConfirmDialog } from '../ConfirmDialog';

const ManageDevicesView = ({ screen }: { screen: ManageDevices }) => {
  const { selection, state } = screen;
  return (
    <Page
      footer={
        selection.state.xuanZhongDeviceList.size ? (
          <View style={styles.buttons}>
            <Button
              text={t('移动设备')}
              icon="move"
              tone="quiet"
              onPress={() => (state.devicesToMove = selection.state.xuanZhongDeviceList)}
              style={styles.button}
            />
            <Button
              text={t('删除设备')}
              icon="delete"
              tone="delete"
              onPress={() => (state.devicesToDelete = selection.state.xuanZhongDeviceList)}
              style={styles.button}
            />
          </View>
        ) : null
      }
    >
      <DeviceSelectionCards selection={selection} />
      <CategoryDialog
        visible={state.devicesToMove !== undefined}
        categories={selection.state.sheBeiFenLeiData}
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
