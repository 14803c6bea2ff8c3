/** Searches for devices in the list by their names. */
import { observableState } from '../../navigation/Screen';
import { matchesSearch } from '../../shell/matchesSearch';
import type { DeviceRecord } from '../record';

export class Search {
  readonly state = observableState({
    /** The text in the search field. */
    dangQianSouSuoTiaoJian: '',
  });
  /** Whether the text has changed since the last search. */
  private isSearch = false;
  /** The text of the last search. Empty if the list shows all devices. */
  private searchedText = '';

  constructor(private readonly onSearched: () => void) {}

  /** Runs when the user types. The search itself starts when the keyboard closes. */
  setText(text: string): void {
    this.state.dangQianSouSuoTiaoJian = text;
    this.isSearch = true;
  }

  clear(): void {
    this.setText('');
    this.searchDeviceOnJsArray();
  }

  /** Ends a search, but doesn't scroll the list if there is none. */
  reset(): void {
    if (this.isSearch || this.searchedText) this.clear();
  }

  /** Runs the search, unless the text is still the same. */
  searchDeviceOnJsArray(): void {
    if (!this.isSearch) return;
    this.isSearch = false;
    this.searchedText = this.state.dangQianSouSuoTiaoJian;
    this.onSearched();
  }

  /** Returns the devices that the last search finds, or all if its text was empty. */
  findDevices(devices: DeviceRecord[]): DeviceRecord[] {
    return devices.filter(({ nickName }) => matchesSearch(nickName, this.searchedText));
  }
}
