/** Reads one code and shows what it says. */
import { Screen, watched } from '../../../navigation/Screen';
import type { ReadCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';

export class Scanner extends Screen {
  readonly state = watched({ showCamera: true, FlashMode: false });

  onBarCodeRead(result: ReadCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    alert('', JSON.stringify(result));
  }

  changeFlashMode(): void {
    this.state.FlashMode = !this.state.FlashMode;
  }
}
