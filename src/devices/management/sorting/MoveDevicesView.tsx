/** Draws the devices of all categories, to be moved into one. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Page } from '../../../widgets/Page';
import { DeviceGroupCards } from './DeviceGroupCards';
import { MoveDevices } from './MoveDevices';

const MoveDevicesView = ({ screen }: { screen: MoveDevices }) => (
  <Page
    footer={
      screen.groups.state.xuanZhongDeviceList.size ? (
        <Button text={t('移动设备')} icon="move" onPress={() => void screen.yiDongSheBei()} />
      ) : null
    }
  >
    <DeviceGroupCards groups={screen.groups} />
  </Page>
);

export default createScreen(MoveDevices, MoveDevicesView);
