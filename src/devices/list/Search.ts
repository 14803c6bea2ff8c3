/** Searches for devices in the list by their names. */
import { observableState } from '../../navigation/Screen';
import type { DeviceRecord } from '../record';

export class Search {
  readonly state = observableState({
    /** The text in the search field. */
    dangQianSouSuoTiaoJian: '',
  });
  /** Whether the text has changed since the last search. */
  private isSearch = false;
  /** The devices that were in the list before the last search. */
  private souSouQianShuJu: DeviceRecord[] | undefined;

  constructor(
    /** The state of the device list. A search replaces `resultData` with its results. */
    private readonly list: { resultData: DeviceRecord[] },
    private readonly onSearched: () => void,
  ) {}

  /** Runs when the user types. The search itself starts when the keyboard closes. */
  setText(text: string): void {
    this.state.dangQianSouSuoTiaoJian = text;
    this.isSearch = true;
  }

  clear(): void {
    this.setText('');
    this.searchDeviceOnJsArray();
  }

  /**
   * Runs the search. It only searches the results of the previous search, unless there were none. With an empty text, it
   * restores the list from before the last search.
   */
  searchDeviceOnJsArray(): void {
    if (!this.isSearch) return;
    this.isSearch = false;
    const { list } = this;
    const text = this.state.dangQianSouSuoTiaoJian;
    if (text) {
      if (list.resultData.length) this.souSouQianShuJu = list.resultData;
      list.resultData = (this.souSouQianShuJu ?? []).filter(({ nickName }) => nickName?.includes(text));
    } else if (this.souSouQianShuJu?.length) list.resultData = this.souSouQianShuJu;
    this.onSearched();
  }

  /** Call this when the list shows other devices. */
  reset(): void {
    this.state.dangQianSouSuoTiaoJian = '';
    this.souSouQianShuJu = undefined;
  }
}
