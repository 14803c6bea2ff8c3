/** Shows the search for Bluetooth devices that can be added. */
import { createScreen } from '../../../navigation/createScreen';
import { ScanPage } from '../../../widgets/bluetooth/ScanPage';
import { PhoneSettingsDialog } from '../../kit/phone/PhoneSettingsDialog';
import { BluetoothScan } from './BluetoothScan';

const BluetoothScanView = ({ screen }: { screen: BluetoothScan }) => (
  <>
    <ScanPage
      isBlank={screen.state.isConnected}
      devices={screen.state.data}
      connectingId={screen.state.connectingDeviceId}
      scanning={screen.state.scaning}
      onPressDevice={device => screen.handleDevicePress(device)}
      onSearch={() => screen.startScan()}
    />
    <PhoneSettingsDialog prompt={screen.phoneSettingsPrompt} />
  </>
);

export default createScreen(BluetoothScan, BluetoothScanView);
