/** The view of the search for speakers. */
import { createScreen } from '../../../navigation/createScreen';
import { ScanPage } from '../../../widgets/bluetooth/ScanPage';
import { PhoneSettingsDialog } from '../../kit/phone/PhoneSettingsDialog';
import { YinXiangSearch } from './YinXiangSearch';

const YinXiangSearchView = ({ screen }: { screen: YinXiangSearch }) => (
  <>
    <ScanPage
      isBlank={screen.lianJieMAC !== ''}
      devices={screen.state.data}
      connectingId={screen.state.connectingId}
      scanning={screen.state.scaning}
      notFoundText="未搜索到蓝牙设备请确认设备已打开并且进入配网模式YINXIANG"
      onPressDevice={device => screen.handleDevicePress(device)}
      onSearch={() => screen.startScan()}
    />
    <PhoneSettingsDialog prompt={screen.settingsPrompt} />
  </>
);

export default createScreen(YinXiangSearch, YinXiangSearchView);
