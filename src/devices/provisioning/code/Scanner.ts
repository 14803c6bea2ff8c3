/** Scans one QR code or bar code and shows its content in an alert. */
import { Screen, observableState } from '../../../navigation/Screen';
import type { ScannedCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';

export class Scanner extends Screen {
  readonly state = observableState({
    showCamera: true,
    /** Whether the phone's flashlight is on. */
    FlashMode: false,
  });

  onBarCodeRead(result: ScannedCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    alert('', JSON.stringify(result));
  }

  toggleTorch(): void {
    this.state.FlashMode = !this.state.FlashMode;
  }
}
