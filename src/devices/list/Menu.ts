/** The menu in the header: which devices are to be seen. */
import { watched } from '../../navigation/Screen';
import type { DeviceRecord } from '../record';
import { checkDeviceError } from './abnormal';
import { live } from './live';

export class Menu {
  readonly state = watched({
    menuModalShow: false,
    /** Off: offline devices are hidden. */
    showAll: true,
    /** On: only what is not as it should be. */
    showError: false,
  });

  open(): void {
    this.state.menuModalShow = true;
  }
  /** Every row does this too. */
  close(): void {
    this.state.menuModalShow = false;
  }

  switchAll(): void {
    this.close();
    this.state.showAll = !this.state.showAll;
  }
  switchError(): void {
    this.close();
    this.state.showError = !this.state.showError;
  }

  isShown(record: DeviceRecord): boolean {
    const { showAll, showError } = this.state;
    if (showAll && !showError) return true;
    const now = live.of(record.macAddress);
    if (!now.online) return showAll;
    return !showError || checkDeviceError(record, now);
  }
}
