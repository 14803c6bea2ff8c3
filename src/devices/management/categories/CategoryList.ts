/** The list of the account's categories, where the user can sort, edit and add them. */
import {
  parseCategories,
  categoryEndpoints,
  isSharedWithMeCategory,
  type UserDeviceClassify,
} from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { loadList } from '../../kit/lists/loadList';
import { createSortEndpoint } from '../managementEndpoints';

/** Sorts the categories in the order of the displayed rows. Categories without a row come last. */
function sortLikeRows(categories: UserDeviceClassify[], rows: UserDeviceClassify[]): UserDeviceClassify[] {
  const sorted = rows.flatMap(row => categories.find(({ businessId }) => businessId === row.businessId) ?? []);
  return [...new Set([...sorted, ...categories])];
}

export class CategoryList extends Screen {
  state = observableState({
    /** The categories in the displayed order. */
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    /** Whether the categories were loaded. An account may have none. */
    isLoaded: false,
    hasLoadingFailed: false,
    /** Sort mode: the rows can be dragged, and there are buttons to save or cancel. */
    isCaoZuo: false,
    /** Whether a row was moved since the order was last saved or loaded. */
    isShuJuBianGeng: false,
  });

  protected override onOpen() {
    this.setHeaderAction(() => this.navigateCaoZuoPress());
    this.listen('refFenLeiGuanLi', () => void this.getSheBeiFenLei());
    void this.getSheBeiFenLei();
  }

  protected override notifyScreensBelow() {
    emit('refGetSheBeiFenLei');
  }

  /** Loads the categories. Keeps an order that isn't saved yet. */
  getSheBeiFenLei(): Promise<void> {
    return loadList(this, this.state, categoryEndpoints.getAllUserDeviceClassify, {}, result => {
      const { isShuJuBianGeng, sheBeiFenLeiData: rows } = this.state;
      const categories = parseCategories(result);
      Object.assign(this.state, {
        sheBeiFenLeiData: isShuJuBianGeng ? sortLikeRows(categories, rows) : categories,
        isLoaded: true,
      });
    });
  }

  /** Turns sort mode on or off. */
  navigateCaoZuoPress() {
    this.state.isCaoZuo = !this.state.isCaoZuo;
  }

  /** Runs when the user drops a row, even if the order is the same as before. */
  applyOrder(sheBeiFenLeiData: UserDeviceClassify[]) {
    Object.assign(this.state, { sheBeiFenLeiData, isShuJuBianGeng: true });
  }

  /** Moves a row up (-1) or down (1) by one position, for users who can't drag it. */
  moveRow(businessId: string, offset: -1 | 1) {
    const rows = [...this.state.sheBeiFenLeiData];
    const from = rows.findIndex(row => row.businessId === businessId);
    const movedRow = rows[from];
    if (!movedRow || !rows[from + offset]) return;
    rows.splice(from, 1);
    rows.splice(from + offset, 0, movedRow);
    this.applyOrder(rows);
  }

  cancelReordering() {
    Object.assign(this.state, { isCaoZuo: false, isShuJuBianGeng: false });
    void this.getSheBeiFenLei();
  }

  saveOrder() {
    if (!this.state.isShuJuBianGeng) return this.toast(t('排序未发生变化'));
    Object.assign(this.state, { isCaoZuo: false, isShuJuBianGeng: false });
    void this.batchUpdateSort(this.state.sheBeiFenLeiData);
  }

  batchUpdateSort(categories: readonly UserDeviceClassify[]) {
    return this.runWithOverlay(async () => {
      const answer = await this.requestOrShowError(createSortEndpoint(categories));
      if (!answer) {
        this.state.isShuJuBianGeng = true;
        return;
      }
      this.toast(answer.successMsg?.[0]);
      void this.getSheBeiFenLei();
    });
  }

  openEditScreen(fenLeiData: UserDeviceClassify) {
    if (!isSharedWithMeCategory(fenLeiData))
      this.navigation.navigate('FenLeiGuanLiEditAndDeleteScreen', { fenLeiData });
  }

  openAddScreen() {
    this.navigation.navigate('FenLeiGuanLiAddScreen');
  }
}
