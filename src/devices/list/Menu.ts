/** The menu in the header: which devices are to be seen. */
import { observableState } from '../../navigation/Screen';
import type { DeviceRecord } from '../record';
import { checkDeviceError } from './checkDeviceError';
import { liveDevices } from './liveDevices';

export class Menu {
  readonly state = observableState({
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

  toggleShowAll(): void {
    this.close();
    this.state.showAll = !this.state.showAll;
  }
  toggleShowError(): void {
    this.close();
    this.state.showError = !this.state.showError;
  }

  isShown(record: DeviceRecord): boolean {
    const { showAll, showError } = this.state;
    if (showAll && !showError) return true;
    const state = liveDevices.stateOf(record.macAddress);
    if (!state.online) return showAll;
    return !showError || checkDeviceError(record, state);
  }
}
