/** Draws the search for devices to add over Bluetooth. */
import { createScreen } from '../../../navigation/createScreen';
import { ScanPage } from '../../../widgets/bluetooth/ScanPage';
import { PhoneSettingsDialog } from '../../kit/phone/PhoneSettingsDialog';
import { Scan } from './Scan';

const ScanView = ({ screen }: { screen: Scan }) => (
  <>
    <ScanPage
      isBlank={screen.state.isConnected}
      devices={screen.state.data}
      connectingId={screen.state.connectingDeviceId}
      scanning={screen.state.scaning}
      onPressDevice={device => screen.handleDevicePress(device)}
      onSearch={() => screen.startScan()}
    />
    <PhoneSettingsDialog prompt={screen.question} />
  </>
);

export default createScreen(Scan, ScanView);
