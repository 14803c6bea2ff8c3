/** Registers a device whose MAC the camera reads from its code. */
import { watched } from '../../../navigation/Screen';
import type { ReadCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';
import { Naming } from '../registration/Naming';
import { NamingStep } from '../registration/NamingStep';

export class BarCodeStep extends NamingStep {
  readonly naming = new Naming(this, '"', '');
  readonly state = watched({ showCamera: true });

  onBarCodeRead({ data }: ReadCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    this.macAddress = data;
  }

  confirm(): void {
    alert('', this.macAddress);
    void this.saveSheBei();
  }
}
