/** Registers a device whose MAC the camera reads from its code. */
import { observableState } from '../../../navigation/Screen';
import type { ScannedCode } from '../../../platform/camera/CodeReader';
import { alert } from '../../../shell/alerts';
import { Naming } from '../registration/Naming';
import { NamingStep } from '../registration/NamingStep';

export class BarCodeStep extends NamingStep {
  readonly naming = new Naming(this, '"', '');
  readonly state = observableState({ showCamera: true });

  onBarCodeRead({ data }: ScannedCode): void {
    if (!this.state.showCamera) return;
    this.state.showCamera = false;
    this.macAddress = data;
  }

  confirm(): void {
    alert('', this.macAddress);
    void this.saveSheBei();
  }
}
