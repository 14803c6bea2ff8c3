/** The account's categories: their order, and the way to edit one or add another. */
import {
  parseCategories,
  categoryEndpoints,
  isSharedWithMe,
  type UserDeviceClassify,
} from '../../../accounts/categories';
import { Screen, observableState } from '../../../navigation/Screen';
import { emit } from '../../../shell/events';
import { t } from '../../../shell/i18n';
import { readList } from '../../kit/lists/readList';
import { batchUpdateSort } from '../calls';

interface Params {
  /** The header's button. */
  navigateCaoZuoPress: () => void;
}

export class CategoryList extends Screen<Params> {
  state = observableState({
    sheBeiFenLeiData: [] as UserDeviceClassify[],
    /** The back end has told them: an account may have none. */
    isLoaded: false,
    isLost: false,
    /** The rows can be moved, and what is to be saved waits for it. */
    isCaoZuo: false,
    /** A row has been moved since the last saving. */
    isShuJuBianGeng: false,
  });

  protected override onOpen() {
    this.navigation.setParams({ navigateCaoZuoPress: () => this.navigateCaoZuoPress() });
    this.listen('refFenLeiGuanLi', () => void this.getSheBeiFenLei());
    void this.getSheBeiFenLei();
  }

  protected override notifyScreensBelow() {
    emit('refGetSheBeiFenLei');
  }

  getSheBeiFenLei(): Promise<void> {
    return readList(this, this.state, categoryEndpoints.getAllUserDeviceClassify, {}, result => {
      const { isShuJuBianGeng, sheBeiFenLeiData } = this.state;
      const loadedCategories = parseCategories(result);
      const reordered = isShuJuBianGeng ? sheBeiFenLeiData : [];
      // Rows that were moved stay where they were put.
      const inMovedOrder = reordered.flatMap(
        row => loadedCategories.find(({ businessId }) => businessId === row.businessId) ?? [],
      );
      Object.assign(this.state, {
        sheBeiFenLeiData: [...new Set([...inMovedOrder, ...loadedCategories])],
        isLoaded: true,
      });
    });
  }

  navigateCaoZuoPress() {
    this.state.isCaoZuo = !this.state.isCaoZuo;
  }

  /** A row was let go; also one that lies where it lay before counts as moved. */
  setOrder(sheBeiFenLeiData: UserDeviceClassify[]) {
    Object.assign(this.state, { sheBeiFenLeiData, isShuJuBianGeng: true });
  }

  /** The same without dragging, one place up (-1) or down (1). */
  moveRow(businessId: string, offset: -1 | 1) {
    const rows = [...this.state.sheBeiFenLeiData];
    const from = rows.findIndex(row => row.businessId === businessId);
    if (!rows[from] || !rows[from + offset]) return;
    rows.splice(from + offset, 0, ...rows.splice(from, 1));
    this.setOrder(rows);
  }

  cancel() {
    Object.assign(this.state, { isCaoZuo: false, isShuJuBianGeng: false });
    void this.getSheBeiFenLei();
  }

  save() {
    if (!this.state.isShuJuBianGeng) return this.toast(t('排序未发生变化'));
    Object.assign(this.state, { isCaoZuo: false, isShuJuBianGeng: false });
    void this.batchUpdateSort(this.state.sheBeiFenLeiData);
  }

  batchUpdateSort(categories: readonly UserDeviceClassify[]) {
    return this.runWithOverlay(async () => {
      const answer = await this.changeOrShowRefusal(batchUpdateSort(categories));
      if (!answer) return void (this.state.isShuJuBianGeng = true);
      this.toast(answer.successMsg?.[0]);
      void this.getSheBeiFenLei();
    });
  }

  edit(fenLeiData: UserDeviceClassify) {
    if (!isSharedWithMe(fenLeiData)) this.navigation.navigate('FenLeiGuanLiEditAndDeleteScreen', { fenLeiData });
  }

  add() {
    this.navigation.navigate('FenLeiGuanLiAddScreen');
  }
}
