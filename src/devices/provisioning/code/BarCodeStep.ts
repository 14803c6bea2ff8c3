/** Adds a device by its bar code or QR code, which contains the MAC address. */
import { observableState } from '../../../navigation/Screen';
import type { ScannedCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';
import { Naming } from '../registration/Naming';
import { RegistrationStep } from '../registration/RegistrationStep';

export class BarCodeStep extends RegistrationStep {
  readonly naming = new Naming(this, '"', '');
  readonly state = observableState({ showCamera: true });

  onBarCodeRead({ data }: ScannedCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    this.macAddress = data;
  }

  /** Shows the scanned code in an alert, and registers the device. */
  registerScannedDevice(): void {
    alert('', this.macAddress);
    void this.saveSheBei();
  }
}
