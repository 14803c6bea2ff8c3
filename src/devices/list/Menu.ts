/** The menu in the header of the device list, and the filters that the user sets there. */
import { observableState } from '../../navigation/Screen';
import type { DeviceRecord } from '../record';
import { checkDeviceError } from './checkDeviceError';
import { liveDevices } from './liveDevices';

export class Menu {
  readonly state = observableState({
    /** Whether the menu is open. */
    menuModalShow: false,
    /** Whether offline devices are shown. */
    showAll: true,
    /** Whether online devices are only shown if they report a fault. */
    showError: false,
  });

  open(): void {
    this.state.menuModalShow = true;
  }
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

  /** Whether the device passes the filters. */
  isDeviceShown(record: DeviceRecord): boolean {
    const { showAll, showError } = this.state;
    if (showAll && !showError) return true;
    const state = liveDevices.getState(record.macAddress);
    if (!state.online) return showAll;
    return !showError || checkDeviceError(record, state);
  }
}
