/** Looks for devices by their name, among those that the list shows. */
import { observableState } from '../../navigation/Screen';
import type { DeviceRecord } from '../record';

export class Search {
  readonly state = observableState({ dangQianSouSuoTiaoJian: '' });
  /** Something has been typed since the last search. */
  private isSearch = false;
  private souSouQianShuJu: DeviceRecord[] | undefined;

  constructor(
    /** The list's: the search leaves in it what it has found. */
    private readonly list: { resultData: DeviceRecord[] },
    private readonly onSearched: () => void,
  ) {}

  /** Looked for when the keyboard goes. */
  setText(text: string): void {
    this.state.dangQianSouSuoTiaoJian = text;
    this.isSearch = true;
  }

  clear(): void {
    this.setText('');
    this.searchDeviceOnJsArray();
  }

  /**
   * A second search looks only through what the first has left, unless that is nothing. Without a text the list is back that
   * the last search has looked through.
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

  /** Other devices are shown. */
  reset(): void {
    this.state.dangQianSouSuoTiaoJian = '';
    this.souSouQianShuJu = undefined;
  }
}
