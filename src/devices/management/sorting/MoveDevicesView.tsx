/** Shows the devices of all categories, with a button to move the selected ones. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DeviceSelectionCards } from './DeviceSelectionCards';
import { MoveDevices } from './MoveDevices';

const MoveDevicesView = ({ screen }: { screen: MoveDevices }) => (
  <Page
    footer={
      screen.selection.state.xuanZhongDeviceList.size ? (
        <Button text={t('移动设备')} icon="move" onPress={() => void screen.yiDongSheBei()} />
      ) : null
    }
  >
    <DeviceSelectionCards selection={screen.selection} />
  </Page>
);

export default createScreen(MoveDevices, MoveDevicesView);
