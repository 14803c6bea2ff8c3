/** A list that grows by one page at each tap, until a page comes back empty. */
import { runInAction } from 'mobx';

import { observableState } from '../../../navigation/Screen';

/** The entries of a page; a refusal, with what tells the user of it; or nothing when no answer came. */
export type PageResult<T> = readonly T[] | { tellRefusal: () => void } | undefined;

const initialState = {
  /** The last page that was asked for. */
  page: 1,
  /** The first page is under way. */
  chuShiHuaJiaZai: true,
  /** The first page was empty. */
  wuShuJu: false,
  /** A later page was empty. */
  isJiaZaiWanCheng: false,
  isRefreshing: false,
};

export class PagedList<T> {
  readonly pageSize = 20;
  readonly state = observableState({ ...initialState, list: [] as readonly T[] });
  private reloadCount = 0;

  /** `load` reads range, unit and filter when it is called. */
  constructor(
    private readonly screen: { readonly isOpen: boolean },
    private readonly loadPage: (page: number, size: number) => Promise<PageResult<T>>,
  ) {}

  /** Without an answer the spinner stays until the next reload. */
  async getLogs(): Promise<void> {
    const { state, reloadCount } = this;
    const { page } = state;
    const answer = await this.loadPage(page, this.pageSize);
    if (!answer || reloadCount !== this.reloadCount || !this.screen.isOpen) return;
    runInAction(() => {
      if ('tellRefusal' in answer) answer.tellRefusal();
      else if (answer.length) state.list = [...state.list, ...answer];
      else state[page === 1 ? 'wuShuJu' : 'isJiaZaiWanCheng'] = true;
      state.chuShiHuaJiaZai = state.isRefreshing = false;
    });
  }

  loadMore(): void {
    if (this.state.isRefreshing) return;
    Object.assign(this.state, { isRefreshing: true, page: this.state.page + 1 });
    void this.getLogs();
  }

  /** From the first page again. What was asked before is no longer heard. */
  reload(): void {
    this.reloadCount++;
    runInAction(() => Object.assign(this.state, initialState, { list: [], isRefreshing: true }));
    void this.getLogs();
  }
}
