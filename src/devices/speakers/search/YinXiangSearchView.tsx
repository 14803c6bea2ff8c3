/** Draws the search for speakers. */
import { asScreen } from '../../../navigation/asScreen';
import { ScanPage } from '../../../widgets/bluetooth/ScanPage';
import { SettingsDialog } from '../../kit/phone/SettingsDialog';
import { YinXiangSearch } from './YinXiangSearch';

const YinXiangSearchView = ({ screen }: { screen: YinXiangSearch }) => (
  <>
    <ScanPage
      blank={screen.lianJieMAC !== ''}
      devices={screen.state.data}
      connectingId={screen.state.connectingId}
      scanning={screen.state.scaning}
      notFound="未搜索到蓝牙设备请确认设备已打开并且进入配网模式YINXIANG"
      onPressDevice={device => screen.handleDevicePress(device)}
      onSearch={() => screen.startScan()}
    />
    <SettingsDialog question={screen.question} />
  </>
);

export default asScreen(YinXiangSearch, YinXiangSearchView);
