/** Draws the search for devices to add over Bluetooth. */
import { asScreen } from '../../../navigation/asScreen';
import { ScanPage } from '../../../widgets/bluetooth/ScanPage';
import { SettingsDialog } from '../../kit/phone/SettingsDialog';
import { Scan } from './Scan';

const ScanView = ({ screen }: { screen: Scan }) => (
  <>
    <ScanPage
      blank={screen.state.isConnected}
      devices={screen.state.data}
      connectingId={screen.state.connectingDeviceId}
      scanning={screen.state.scaning}
      onPressDevice={device => screen.handleDevicePress(device)}
      onSearch={() => screen.startScan()}
    />
    <SettingsDialog question={screen.question} />
  </>
);

export default asScreen(Scan, ScanView);
