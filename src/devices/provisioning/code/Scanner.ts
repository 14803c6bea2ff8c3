/** Reads one code and shows what it says. */
import { Screen, observableState } from '../../../navigation/Screen';
import type { ScannedCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';

export class Scanner extends Screen {
  readonly state = observableState({ showCamera: true, FlashMode: false });

  onBarCodeRead(result: ScannedCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    alert('', JSON.stringify(result));
  }

  changeFlashMode(): void {
    this.state.FlashMode = !this.state.FlashMode;
  }
}
