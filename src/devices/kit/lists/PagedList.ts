/** A list that loads one more page at each tap, until a page is empty. */
import { runInAction } from 'mobx';

import { observableState } from '../../../navigation/Screen';

/**
 * The entries of a page. `showError` shows why the back end has rejected the request. `undefined` if there was no
 * response.
 */
export type PageResult<T> = readonly T[] | { showError: () => void } | undefined;

const initialState = {
  /** The number of the last page that was requested, without rejected requests. */
  page: 1,
  /** Whether the first page is loading. */
  chuShiHuaJiaZai: true,
  /** Whether the first page was empty, so that there is no data. */
  wuShuJu: false,
  /** Whether a later page was empty, so that all entries are loaded. */
  isJiaZaiWanCheng: false,
  /** Whether a reload or a later page is loading. */
  isRefreshing: false,
};

export class PagedList<T> {
  readonly pageSize = 20;
  readonly state = observableState({ ...initialState, list: [] as readonly T[] });
  private reloadCount = 0;

  /** `loadPage` must use the current filters each time it runs. */
  constructor(
    private readonly screen: { readonly isOpen: boolean },
    private readonly loadPage: (page: number, size: number) => Promise<PageResult<T>>,
  ) {}

  /** Loads the page `state.page`. Without a response, the loading indicator stays until the next reload. */
  async getLogs(): Promise<void> {
    const { state, reloadCount } = this;
    const { page } = state;
    const answer = await this.loadPage(page, this.pageSize);
    if (!answer || reloadCount !== this.reloadCount || !this.screen.isOpen) return;
    runInAction(() => {
      if ('showError' in answer) {
        answer.showError();
        // The next tap requests the same page again.
        state.page--;
      } else this.addPage(page, answer);
      state.isRefreshing = false;
      state.chuShiHuaJiaZai = false;
    });
  }

  /** Adds the entries of a page to the list. An empty page means that there are no more entries. */
  private addPage(page: number, entries: readonly T[]): void {
    const { state } = this;
    if (entries.length) state.list = [...state.list, ...entries];
    else if (page === 1) state.wuShuJu = true;
    else state.isJiaZaiWanCheng = true;
  }

  loadMore(): void {
    if (this.state.isRefreshing) return;
    Object.assign(this.state, { isRefreshing: true, page: this.state.page + 1 });
    void this.getLogs();
  }

  /** Starts again from the first page. Responses to earlier requests are ignored. */
  reload(): void {
    this.reloadCount++;
    runInAction(() => Object.assign(this.state, initialState, { list: [], isRefreshing: true }));
    void this.getLogs();
  }
}
